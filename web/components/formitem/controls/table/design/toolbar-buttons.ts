import { isBlank } from '@common/blank'
import { colourKinds } from '@/components/designer/panel/common-rows'
import { dialogList, entriesAt } from '@/components/designer/panel/dialog-list'
import {
  buttons,
  onOff,
  readOnly,
  text,
  type ListEditor,
  type PanelRow,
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

export const toolbarButtonList: ListEditor = {
  head: { handle: '操作', link: '字段' },
  ...dialogList({
    path: 'btns',
    title: '工具栏按钮',
    width: '50%',
    shown: 'btntitle',
    add: '添加按钮',
    fresh: () => ({ btnid: '', btntitle: '', type: '', size: 'mini' }),
    rows,
    fault({ btnid, btntitle }, isNew, grid) {
      if (isBlank(btnid)) return '按钮ID未填写'
      if (isBlank(btntitle)) return '按钮名称未填写'
      const namesakes = entriesAt(grid, 'btns').filter((button) => button.btnid === btnid).length
      return namesakes > (isNew ? 0 : 1) ? '按钮ID有重复' : undefined
    },
  }),
}
