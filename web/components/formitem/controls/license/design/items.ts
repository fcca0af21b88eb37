/*
 * Defines the list editor for the texts on a certificate. Each entry appears as a link with a
 * caption, which opens a panel of its settings, and can be copied with a button.
 */
import { isBlank } from '@common/blank'
import type { Panel } from '@/components/designer/panel/panel'
import { not, on } from '@/components/designer/panel/conditions'
import {
  colour,
  number,
  onOff,
  type ListEditor,
  type PanelRow,
  type Target,
} from '@/components/designer/panel/rows'
import { copyObject, textOf } from '@/lib/format/text'

/**
 * Serves both as a row condition and as a plain test in caption, so the list and the panel agree
 * on what is bound.
 */
const isBound = on('bind')

const rows: readonly PanelRow[] = [
  { label: '左边距', path: 'left', editor: number() },
  { label: '上边距', path: 'top', editor: number() },
  { label: '字段绑定', path: 'bind', editor: onOff() },
  { label: '字段名称', path: 'field', when: isBound },
  { label: '显示文本', path: 'text', when: not(isBound) },
  { label: '字体颜色', path: 'color', editor: colour() },
  { label: '字体大小', path: 'size', editor: number() },
  { label: '粗体显示', path: 'bold', editor: onOff() },
  { label: '黑体显示', path: 'black', editor: onOff() },
]

/**
 * A bound entry is named by its field, another by its text. Text of spaces only, or an entry just
 * added with no settings, reads 未设置.
 */
function caption(item: Target, panel: Panel): string {
  if (isBound(item, panel)) return `数据绑定[${textOf(item.field)}]`
  const shown = textOf(item.text)
  return isBlank(shown.trim()) ? '未设置' : shown
}

/** The texts on a certificate's picture. */
export const displayItems: ListEditor = {
  group: 'selectionitem',
  link: {
    text: caption,
    open: (item, _index, panel) => panel.openEntry({ title: '显示项目', width: '420px', entry: item, rows }),
  },
  buttons: [
    {
      text: '复制',
      icon: 'el-icon-document-copy',
      run(item, _index, items, panel) {
        // The copy is a separate object, so editing it leaves the first one alone, and it goes to
        // the end of the list.
        items.push(copyObject(item))
        panel.touch()
      },
    },
  ],
  add: { text: '添加项目', entry: () => ({}) },
}
