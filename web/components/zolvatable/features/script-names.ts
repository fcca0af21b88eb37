import { computed, reactive, type ComputedRef } from 'vue'
import { isBlank } from '@common/blank'
import { isOn, type GridColumn, type TableDescriptor } from '@common/design'
import { dataField } from '@common/fields/column-kinds'
import { shownAs } from '@common/fields/value-kinds'
import { formatDate, type DateValue } from '@/lib/format/dates'
import { formatMoney, patternDigits } from '@/lib/format/numbers'
import { copyObject, textOf } from '@/lib/format/text'
import { isLine } from '@/lib/lines'
import { toast } from '@/lib/messages'
import type { BodyRow, Row } from '@/components/host/host'
import { beginEntry } from '@/components/host/record/written'
import { doCompare } from '../core/compare'
import { isNumberColumn } from '../core/cell-form'
import { flagsByField, type ColumnOrGroup } from '../core/columns'
import { cellSpan, type Span } from '../core/merge'
import { compareRows, designedOrder } from '../core/order'
import { buildPivot, measureValue, pivotPlan } from '../core/pivot'
import { datePattern } from '../core/settings'
import type { EventColumn, Grid, GridFeature, GridMembers, GridProps } from '../grid'
import { groupableColumns } from './groups'
import { sourceFields, type SourceField } from './model-fields'

/** The props are members too, under their own names. */
const propNames = [
  'pagetype',
  'griddata',
  'innerdata',
  'remotedata',
  'formlock',
  'bdev',
  'tbrowclick',
  'tbrowstyle',
  'selectionchangeevt',
  'cellclickevent',
  'cellvaluechanged1',
  'toolbarclick',
  'headeredit',
  'modelfields',
  'userfilterfun',
  'pagecount',
  'rowtemplate',
] as const satisfies (keyof GridProps)[]

/** Members that the grid's own code knows by a plainer name. Scripts may write them too. */
const otherNames = {
  colVisible: 'isInRowForm',
  colobj: 'columnsByField',
  deffilterflag: 'scriptFilterKey',
  deffilterflag1: 'headerFilterKey',
  dialogVisible: 'isRowFullscreen',
  fieldformatinfo: 'modelDigits',
  filterdata: 'headerFilters',
  gourpedCols: 'groupableColumns',
  headerShow: 'hasToolbar',
  isdbmodel: 'isRecordBody',
  ismobile: 'isPhoneList',
  mobileSelection: 'tickedCards',
  multiselect: 'isSelectable',
  page: 'localPage',
  rowselection: 'reportedRows',
  showGroup: 'isGrouped',
  tablepage: 'formerPageSize',
} as const satisfies Record<string, keyof GridMembers>

type OtherNames = { -readonly [Name in keyof typeof otherNames]: GridMembers[(typeof otherNames)[Name]] }

/** Stages of the rows. Scripts get them reactive, so that the page follows what they write. */
const rowLists = {
  gridData: 'boundRows',
  tableData1: 'boundRows',
  tableData: 'keptRows',
  pageData: 'groupedRows',
  data: 'groupedRows',
} as const satisfies Record<string, keyof GridMembers>

type RowLists = { readonly [Name in keyof typeof rowLists]: Row[] }

/** What stored scripts find on a grid, and the grid's own code has no use for. */
export interface ScriptNames
  extends Readonly<Pick<GridProps, (typeof propNames)[number]>>, OtherNames, RowLists {
  /** The descriptor with the page size in use, which may be written here; with the columns as they are drawn; a copy. */
  config1: TableDescriptor
  readonly gridConfig: TableDescriptor & { cols: ColumnOrGroup[] }
  readonly oriconfig: TableDescriptor
  /** "1" once the user has sorted. */
  initsort: string
  /** The field of the cell that the keyboard is at. */
  curcolumnname: string
  /** The cell that has the editor, by its row's identity and its field. */
  readonly celleditinfo: Record<string, boolean>
  readonly ismobile1: boolean

  readonly cols: Record<string, { format: unknown; type: unknown }>
  /** The fields of the data source that no column shows. */
  readonly listfields: SourceField[]
  /** By field: whether its column is summed, and whether it shows equal values as one; and whether any does that. */
  readonly autosumconfig: Record<string, boolean>
  readonly mergecols: Record<string, boolean>
  readonly autoRowMerge: boolean
  parentShow(group: GridColumn): boolean
  fieldEditable(field: string): boolean
  setGroupedCols(): void
  /** By field: true hides a column, false shows it. */
  hiddenItems: Record<string, boolean>
  setCustomHidden(): void

  /** The descriptor of the pivoted rows, the column that is pivoted, and the fields of all columns. */
  readonly pivotConfig: TableDescriptor
  readonly pivotcol: GridColumn | undefined
  readonly pivotcolfields: string[]
  /** The fields that tell the pivoted rows apart, and the rows that these were made of. */
  readonly arractivecol: string[]
  readonly pivotOrginData: Row[]
  row2col(rows: Row[], pivotField: string, measures: string[]): BodyRow[] | undefined
  getSum(rows: Row[], field: string): unknown

  readonly treeprop: { children?: string; hasChildren?: string }
  /** How far a cell reaches in a column that shows equal values as one. */
  mergeRowMethod(cell: { row: Row; column: EventColumn; rowIndex: number }): Span | undefined
  /** Brings a list into the order that the design asks for, unless the user has sorted. */
  sortData(rows: Row[], isEmptyLast?: boolean): void
  table_sort(a: Row, b: Row, column: GridColumn): number
  doCompare: typeof doCompare

  /** What a cell shows, as markup. */
  colformatter(row: Row, field: string, value: unknown, index: number): string
  colformatter1(row: Row, field: string, value: unknown, index: number): string
  /** A value in the form that a column is shown in. */
  formateValue(value: unknown, column: GridColumn): unknown

  inputChanged(field: string, column: GridColumn): Promise<void>
  /** Hides a dialog of the host that has opened this one. */
  close(dialog: string): void
  getParent(): unknown
  doLayout(): void

  /** Marks of theirs, which nothing else reads. */
  fieldEditMode: Record<string, boolean>
  allowChangCell: boolean
  changCell(flag: boolean): void
  setEditMode(row: Row): void
  saveRow(row: Row): void
  /** There is nothing left for these to do. */
  loadTable(): void
  initXlSX(): void
  dotest(): void
  inputCheck(value: unknown, column: GridColumn): boolean
}

type Computed<Members> = { [Name in keyof Members]: ComputedRef<Members[Name]> }

const propMembers = (grid: Grid) =>
  Object.fromEntries(propNames.map((name) => [name, computed(() => grid.props[name])]))

const otherMembers = (grid: Grid) =>
  Object.fromEntries(
    Object.entries(otherNames).map(([name, plain]) => [
      name,
      computed({ get: () => grid[plain], set: (value) => Reflect.set(grid, plain, value) }),
    ]),
  ) as unknown as Computed<OtherNames>

const rowMembers = (grid: Grid) =>
  Object.fromEntries(
    Object.entries(rowLists).map(([name, stage]) => [name, computed(() => reactive(grid[stage] as Row[]))]),
  ) as Computed<RowLists>

const blank = '&nbsp;'

export const scriptNames: GridFeature<ScriptNames> = (grid) => ({
  ...propMembers(grid),
  ...otherMembers(grid),
  ...rowMembers(grid),

  config1: {
    ...grid.config,
    get pagesize() {
      return grid.pageSize
    },
    set pagesize(size) {
      grid.pageSize = Number(size) || grid.pageSize
    },
  },
  gridConfig: computed(() => ({ ...grid.config, cols: grid.columnTree })),
  oriconfig: computed(() => copyObject(grid.config)),
  initsort: computed({
    get: () => (grid.isUserSorted ? '1' : ''),
    set: (mark) => (grid.isUserSorted = !!mark),
  }),
  curcolumnname: computed({
    get: () => (grid.currentColumn && dataField(grid.currentColumn)) ?? '',
    set: (field) => (grid.currentColumn = grid.columnsByField[field]),
  }),
  celleditinfo: computed(() => {
    const cell = grid.editedCell
    return cell ? { [`${String(cell.row.sys_zolvaguid)}${cell.field}`]: true } : {}
  }),
  ismobile1: grid.isPhone,

  cols: computed(() =>
    Object.fromEntries(
      Object.entries(grid.columnsByField).map(([field, { viewformatter, viewtype }]) => [
        field,
        { format: viewformatter, type: viewtype },
      ]),
    ),
  ),
  listfields: computed(() => sourceFields(grid).filter(({ field }) => !grid.columnsByField[field])),
  autosumconfig: computed(() => flagsByField(grid.config.cols, 'autosum')),
  mergecols: computed(() => flagsByField(grid.config.cols, 'automerge')),
  autoRowMerge: computed(() => Object.values(grid.mergecols).includes(true)),
  parentShow: (group) => grid.isInRowForm(group),
  fieldEditable: (field) => !grid.userhiddencols.includes(field),
  setGroupedCols: () => void (grid.groupableColumns = groupableColumns(grid)),
  hiddenItems: {},
  setCustomHidden() {
    for (const column of grid.config.cols) {
      const isHidden = grid.hiddenItems[column.field ?? '']
      if (isHidden !== undefined) column.visible = !isHidden
    }
  },

  pivotConfig: computed(() => ({ ...grid.config, cols: grid.allColumns })),
  pivotcol: computed(() => grid.columnsByField[grid.pivotPlan?.pivot.field ?? '']),
  pivotcolfields: computed(() =>
    grid.pivotPlan ? grid.config.cols.flatMap(({ field }) => field || []) : [],
  ),
  arractivecol: computed(() => grid.pivotPlan?.identity ?? []),
  pivotOrginData: computed(() => reactive([...(grid.pivotResult?.origin ?? [])])),
  row2col(rows, pivotField, measures) {
    const plan = pivotPlan(grid.config.cols, pivotField, measures)
    if (plan) return buildPivot(rows, plan).rows
    toast.warning('交叉列名不存在')
    return undefined
  },
  getSum: (rows, field) =>
    measureValue(rows.filter(isLine), field, !isNumberColumn(grid.columnsByField[field])),

  treeprop: computed(() =>
    grid.isTree
      ? { children: grid.isGrouped ? 'items' : textOf(grid.config.childrenfield), hasChildren: '' }
      : {},
  ),
  mergeRowMethod: ({ column: { property = '' }, rowIndex }) =>
    isOn(grid.columnsByField[property]?.automerge)
      ? cellSpan(grid.groupedRows, rowIndex, property, grid.config.mergeby)
      : undefined,
  sortData(rows, isEmptyLast = false) {
    if (grid.isUserSorted) return
    designedOrder([...rows], grid.config.cols, isEmptyLast).forEach((row, place) => (rows[place] = row))
  },
  table_sort: compareRows,
  doCompare,

  colformatter(row, field, value, index) {
    const shown = grid.shownValue(row, field, value, index)
    return isBlank(shown) ? blank : String(shown)
  },
  colformatter1(row, field, value, index) {
    const shown = grid.colformatter(row, field, value, index)
    return shown === blank ? ' - ' : shown
  },
  formateValue(value, column) {
    if (!value) return ''
    const kind = shownAs(column)
    const pattern = textOf(column.viewformatter)
    if (kind === 'date' || kind === 'time') return formatDate(value as DateValue, datePattern(column))
    if (kind !== 'number') return value
    const text = formatMoney(value, patternDigits(pattern), true)
    return pattern.indexOf(',') > 0 ? text : text?.replaceAll(',', '')
  },

  async inputChanged(field, column) {
    const [row] = grid.rowtable
    if (!row) return
    beginEntry(row).wrote([column.field ?? ''])
    await grid.cellChanged(row, column, row[field], { place: 'row' })
  },
  close(dialog) {
    const item = grid.parent?.parent?.dialogitems.find(({ id }) => id === dialog)
    if (item) item.visible = false
  },
  getParent: () => grid.parent?.parent ?? null,
  doLayout: () => grid.rowsView?.layout(),

  fieldEditMode: {},
  allowChangCell: true,
  changCell: (flag) => void (grid.allowChangCell = flag),
  setEditMode: (row) => void (row.editMode = true),
  saveRow: (row) => void (row.editMode = false),
  loadTable: () => undefined,
  initXlSX: () => undefined,
  dotest: () => undefined,
  inputCheck: () => true,
})
