/*
 * Configures the dialog list for the buttons stored under `btns`. New and existing buttons get the
 * same rows, so the name stays editable after the first save.
 */
import { colourKinds, namedSizes, spacing } from '@/components/designer/panel/common-rows'
import { dialogList } from '@/components/designer/panel/dialog-list'
import { buttons, onOff, select, type PanelRow } from '@/components/designer/panel/rows'

const rows: readonly PanelRow[] = [
  { label: '名称', path: 'name' },
  { label: '文字描述', path: 'label' },
  { label: '按钮类型', path: 'btntype', editor: select(colourKinds), placeholder: '请选择' },
  { label: '按钮大小', path: 'size', editor: buttons(...namedSizes) },
  { label: '图标', path: 'icon' },
  { label: '圆角', path: 'round', editor: onOff() },
  ...spacing,
]

/** The buttons in the head of a table's card. */
export const headButtonList = dialogList({
  path: 'btns',
  title: '按钮设置',
  width: '50%',
  shown: 'label',
  add: '添加按钮',
  // Called for each new button, so the name takes the milliseconds of that moment rather than one
  // value fixed at load.
  fresh: () => ({
    btntype: 'text',
    label: '按钮',
    size: 'mini',
    icon: '',
    round: false,
    name: `button_${Date.now()}`,
  }),
  rows: () => rows,
})
