/*
 * Builds the two column lists of a table's settings: one for the order and visibility of columns,
 * one for what a phone's card shows. Both render `ColumnList` with fixed options and open the same
 * column dialog from their links.
 */
import { columnKind } from '@common/fields/column-kinds'
import { h, type FunctionalComponent } from 'vue'
import type { Panel } from '@/components/designer/panel/panel'
import { check, number, type Editor, type PanelRow, type Target } from '@/components/designer/panel/rows'
import ColumnList from './ColumnList.vue'
import { columnTitle, setMobileTitle, openTableColumnWin, type ColumnDialog } from './columns'

type OwnEditor = FunctionalComponent<{ target: Target; panel: Panel; row: PanelRow }>

/**
 * A column that has no `visible` value counts as shown; hiding it takes an explicit false.
 */
export const shownByDefault: Editor = { kind: 'check', on: true, off: false, blankIsOn: true }

export const linkTo = (dialog: ColumnDialog) => ({
  text: columnTitle,
  // Passes the index rather than the column, so the dialog knows which place in the table the
  // edited copy goes back to.
  open: (_column: Target, index: number, panel: Panel) => openTableColumnWin(panel, dialog, index),
})

/**
 * Each call makes a new component, since `Object.assign` writes `props` onto the function itself.
 * `given` is spread last and wins over props of the same name.
 */
const listWith = (
  given: Omit<InstanceType<typeof ColumnList>['$props'], 'target' | 'panel' | 'row'>,
): OwnEditor =>
  Object.assign(((props) => h(ColumnList, { ...props, ...given })) as OwnEditor, {
    props: ['target', 'panel', 'row'],
  })

/** The columns in their order. */
export const columnOrder = (dialog: ColumnDialog): OwnEditor =>
  listWith({
    title: '列设置',
    flag: 'visible',
    isOpen: true,
    canRefresh: true,
    list: {
      head: { handle: '操作', link: '字段' },
      link: { ...linkTo(dialog), look: ({ visibleformula }) => (visibleformula ? 'conditional' : '') },
      inputs: [{ label: '显示', path: 'visible', editor: shownByDefault }],
      add: { text: '添加新列', run: (_grid, panel) => openTableColumnWin(panel, dialog) },
    },
  })

/** What a phone's card shows of a row. */
export const cardColumns = (dialog: ColumnDialog): OwnEditor =>
  listWith({
    title: '移动端显示列设置',
    flag: 'bmobileshow',
    list: {
      fixed: true,
      keeps: true,
      head: { link: '字段' },
      link: { ...linkTo(dialog), after: 1 },
      inputs: [
        { label: '序号', path: 'sort', editor: number({ plain: true }) },
        { label: '显示', path: 'bmobileshow', editor: check() },
        { label: '标题', path: 'btitle', editor: check(), afterEdit: setMobileTitle },
      ],
      // Custom columns have no field of their own but still show something; a column with neither,
      // such as a plain index, is left out.
      shows: (column) => !!column.field || columnKind(column).holds === 'parts',
    },
  })
