import { colourKinds, namedSizes, spacing } from '@/components/designer/panel/common-rows'
import type { Panel } from '@/components/designer/panel/panel'
import {
  buttons,
  onOff,
  select,
  type ListEditor,
  type PanelRow,
  type Target,
} from '@/components/designer/panel/rows'
import { copyObject, textOf } from '@/lib/format/text'

const rows: readonly PanelRow[] = [
  { label: '名称', path: 'name' },
  { label: '文字描述', path: 'label' },
  { label: '按钮类型', path: 'btntype', editor: select(colourKinds), placeholder: '请选择' },
  { label: '按钮大小', path: 'size', editor: buttons(...namedSizes) },
  { label: '图标', path: 'icon' },
  { label: '圆角', path: 'round', editor: onOff() },
  ...spacing,
]

const buttonsOf = ({ btns }: Target) => (Array.isArray(btns) ? btns : []) as Target[]

/** Edits a copy of a button; without one a new one is added. */
function openButtonWindow(panel: Panel, stored?: Target): void {
  const { config } = panel
  const added = {
    btntype: 'text',
    label: '按钮',
    size: 'mini',
    icon: '',
    round: false,
    name: `button_${Date.now()}`,
  }
  panel.openEntry({
    title: '按钮设置',
    width: '50%',
    entry: copyObject(stored ?? added),
    isCopy: true,
    rows,
    keep(edited) {
      if (stored) Object.assign(stored, edited)
      else panel.edit(config, 'btns', [...buttonsOf(config), copyObject(edited)])
    },
  })
}

/** The buttons in the head of a table's card. */
export const headButtonList: ListEditor = {
  link: {
    text: ({ label }) => textOf(label) || '-',
    open: (button, _index, panel) => openButtonWindow(panel, button),
  },
  add: { text: '添加按钮', run: (_table, panel) => openButtonWindow(panel) },
}
