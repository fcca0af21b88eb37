import { computed } from 'vue'
import type { GridColumn, TableDescriptor } from '@common/design'
import { copyObject, textOf } from '@/lib/format/text'
import type { Row } from '@/components/host/host'
import type { Grid, GridFeature, GridProps } from '../grid'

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

const propMembers = (grid: Grid) =>
  Object.fromEntries(propNames.map((name) => [name, computed(() => grid.props[name])]))

/** What stored scripts find on a grid, and the grid's own code has no use for. */
export interface ScriptNames extends Readonly<Pick<GridProps, (typeof propNames)[number]>> {
  /** The rows that are shown, as a table control names them. */
  readonly data: Row[]
  /** A copy of the descriptor. */
  readonly oriconfig: TableDescriptor
  readonly cols: Record<string, { format: unknown; type: unknown }>
  readonly treeprop: { children?: string; hasChildren?: string }
  readonly ismobile1: boolean
  parentShow(group: GridColumn): boolean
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

export const scriptNames: GridFeature<ScriptNames> = (grid) => ({
  ...propMembers(grid),
  data: computed(() => grid.pageData),
  oriconfig: computed(() => copyObject(grid.config)),
  cols: computed(() =>
    Object.fromEntries(
      Object.entries(grid.colobj).map(([field, { viewformatter, viewtype }]) => [
        field,
        { format: viewformatter, type: viewtype },
      ]),
    ),
  ),
  treeprop: computed(() =>
    grid.isTree ? { children: textOf(grid.config.childrenfield), hasChildren: '' } : {},
  ),
  ismobile1: grid.phone,
  parentShow: (group) => grid.colVisible(group),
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
