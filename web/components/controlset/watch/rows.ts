/*
 * Describes the row that edits the list under watchs. Opening an entry hands a copy of its values
 * to a dialog, and keep writes them back.
 */
import { onOff, list, type PanelRow, type Target } from '@/components/designer/panel/rows'
import type { Panel } from '@/components/designer/panel/panel'
import { tellScriptFault } from '@/components/designer/panel/script-fault'
import { textOf } from '@/lib/format/text'
import WatchCode from './WatchCode.vue'

const settings: readonly PanelRow[] = [
  { label: '*监听属性名:', path: 'field', placeholder: '参数' },
  { label: '深度监听:', path: 'deep', editor: onOff() },
]

/**
 * Blanks count as empty. The name is checked first, so an empty entry reports the name alone.
 */
function faultIn({ field, code }: Target): string | undefined {
  if (!textOf(field).trim()) return '监听属性名不能为空'
  return textOf(code).trim() ? undefined : '逻辑代码不能为空'
}

function editWatch(watch: Target, _index: number, panel: Panel): void {
  panel.openEntry({
    title: '监听定义',
    entry: { field: watch.field, code: watch.code, deep: watch.deep },
    isCopy: true,
    rows: settings,
    component: WatchCode,
    growing: true,
    fault: faultIn,
    // Changes the watch in place, so the list goes on holding the same object. Script faults are
    // told after the values are stored.
    keep({ field, code, deep }) {
      Object.assign(watch, { field, code, deep })
      tellScriptFault(textOf(code))
    },
  })
}

export const watchRows: readonly PanelRow[] = [
  {
    label: '监听列表',
    path: 'watchs',
    editor: list({
      link: { text: ({ field }) => textOf(field) || '--', open: editWatch },
      add: { text: '添加监听', entry: () => ({ field: '', code: '', deep: true }) },
      confirm: '确认要删除监听吗',
      fixed: true,
    }),
  },
]
