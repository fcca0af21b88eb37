import { shownRow } from '@/components/designer/panel/common-rows'
import { is } from '@/components/designer/panel/conditions'
import { area, onOff, type PanelRow } from '@/components/designer/panel/rows'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'

/** What every control has, above the rows of its type. */
export const controlRows: readonly PanelRow[] = [
  {
    label: '类型',
    editor: { kind: 'info', text: ({ type, title }) => `${textOf(type)}-${getLang(textOf(title))}` },
  },
  shownRow,
  {
    label: '关联表达式',
    path: 'visibleformula',
    editor: area(),
    placeholder: '请输入表达式脚本',
    note: '动态控制显示或隐藏，返回 true 或 false，通过 form 获取窗体数据，如 return this.form.data.cmemo=="1"',
  },
  {
    label: '自动宽度/高度',
    path: 'autoflex',
    editor: onOff(),
    note: '盒子容器（显示块控件）内有效',
    when: is('type', 'table', 'collapse', 'layout', 'view', 'card'),
  },
  { label: 'css名称(PC)', path: 'usercssname' },
  { label: 'css名称(移动)', path: 'usercssname1' },
]
