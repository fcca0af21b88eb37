import { isBlank } from '@common/blank'
import { copyObject, textOf } from '@/lib/format/text'
import { colourKinds } from '@/components/designer/panel/common-rows'
import type { Panel } from '@/components/designer/panel/panel'
import {
  buttons,
  onOff,
  readOnly,
  text,
  type ListEditor,
  type PanelRow,
  type Target,
} from '@/components/designer/panel/rows'

const rows = (isNew: boolean): readonly PanelRow[] => [
  { label: '*按钮ID:', path: 'btnid', editor: isNew ? text() : readOnly() },
  { label: '*按钮名称:', path: 'btntitle' },
  { label: '外边距:', path: 'margin' },
  {
    label: '*按钮大小',
    path: 'size',
    editor: buttons(['mini', '小'], ['small', '中'], ['medium', '大'], ['', '最大']),
  },
  { label: '*按钮类型', path: 'type', editor: buttons(...colourKinds, ['', '无']) },
  { label: '简约模式', path: 'plain', editor: onOff() },
]

/** Edits a stored button; without one a new button is added to the grid. */
function addTableButton(panel: Panel, stored?: Target): void {
  const { config } = panel
  const all = () => (config.btns ?? []) as Target[]
  panel.openEntry({
    title: '工具栏按钮',
    width: '50%',
    entry: copyObject(stored ?? { btnid: '', btntitle: '', type: '', size: 'mini' }),
    isCopy: true,
    rows: rows(!stored),
    fault({ btnid, btntitle }) {
      if (isBlank(btnid)) return '按钮ID未填写'
      if (isBlank(btntitle)) return '按钮名称未填写'
      const namesakes = all().filter((button) => button.btnid === btnid).length
      return namesakes > (stored ? 1 : 0) ? '按钮ID有重复' : undefined
    },
    keep(button) {
      if (stored) Object.assign(stored, button)
      else panel.edit(config, 'btns', [...all(), { ...button }])
    },
  })
}

export const toolbarButtonList: ListEditor = {
  head: { handle: '操作', link: '字段' },
  link: {
    text: ({ btntitle }) => textOf(btntitle) || '-',
    open: (button, _index, panel) => addTableButton(panel, button),
  },
  add: { text: '添加按钮', run: (_grid, panel) => addTableButton(panel) },
}
