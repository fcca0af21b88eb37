import { h, type FunctionalComponent } from 'vue'
import type { Panel } from '@/components/designer/panel/panel'
import { check, number, type Editor, type PanelRow, type Target } from '@/components/designer/panel/rows'
import ColumnList from './ColumnList.vue'
import { columnTitle, setMobileTitle, openTableColumnWin } from './columns'

type OwnEditor = FunctionalComponent<{ target: Target; panel: Panel; row: PanelRow }>

const shownByDefault: Editor = { kind: 'check', on: true, off: false, blankIsOn: true }

const link = {
  text: columnTitle,
  open: (_column: Target, index: number, panel: Panel) => openTableColumnWin(panel, index),
}

/** The columns in their order. */
export const ColumnOrder: OwnEditor = ({ target, panel, row }) =>
  h(ColumnList, {
    target,
    panel,
    row,
    title: '列设置',
    flag: 'visible',
    isOpen: true,
    canRefresh: true,
    list: {
      link: { ...link, look: ({ visibleformula }) => (visibleformula ? 'conditional' : '') },
      inputs: [{ path: 'visible', editor: shownByDefault }],
      add: { text: '添加新列', run: (_grid, panel) => openTableColumnWin(panel) },
    },
  })

/** What a phone's card shows of a row. */
export const CardColumns: OwnEditor = ({ target, panel, row }) =>
  h(ColumnList, {
    target,
    panel,
    row,
    title: '移动端显示列设置',
    flag: 'bmobileshow',
    list: {
      fixed: true,
      keeps: true,
      head: { link: ' 字段 ' },
      link: { ...link, after: 1 },
      inputs: [
        { label: ' 序号 ', path: 'sort', editor: number({ plain: true }) },
        { label: ' 显示 ', path: 'bmobileshow', editor: check() },
        { label: ' 标题 ', path: 'btitle', editor: check(), afterEdit: setMobileTitle },
      ],
      shows: ({ field, coltype }) => !!field || coltype === 'custom',
    },
  })
ColumnOrder.props = CardColumns.props = ['target', 'panel', 'row']
