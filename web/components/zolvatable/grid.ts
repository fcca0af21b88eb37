import type { GridColumn, TableDescriptor } from '@common/design'
import type { Host, Provided, Row, RowSource, ScriptLibrary } from '@/components/host/host'
import type { Pending } from '@/components/host/pending'
import type { GridHandle } from '@/components/host/registries'
import type { features } from './create-grid'
import type { ModelField } from './features/model-fields'
import type { ScriptNames } from './features/script-names'

/** What a host does with the rows of its record. */
export type RowKeeper = Pick<Host, 'addRow' | 'copyRow' | 'delRow'>

/** What the component around a grid gives it. */
export interface GridProps {
  config: TableDescriptor
  /** "remote": the host pages; "inner": the grid does; anything else: all rows on one page. */
  pagetype?: string
  /** The rows, unless the grid pages them itself. */
  griddata?: Row[]
  /** The rows that the grid pages itself. */
  innerdata?: Row[]
  /** The component around it stores what people change in its rows. */
  keepschanges?: boolean
  /** The host's data sets, by code. */
  remotedata?: Row
  formlock?: unknown
  /** In the designer: nothing runs and nothing is asked. */
  bdev?: boolean
  /** There a column's border was dragged. */
  resized?: () => void
  tbrowclick?: (row: Row, column: unknown, event: Event, gridName: string) => unknown
  tbrowstyle?: (row: Row, index: number, gridName: string) => unknown
  selectionchangeevt?: (rows: Row[], gridName: string) => unknown
  cellclickevent?: (row: Row, column: unknown, cell: unknown, event: unknown) => unknown
  cellvaluechanged1?: (row: Row, field: string, value: unknown) => unknown
  toolbarclick?: (button: string) => unknown
  /** The buttons above the rows, where others of the design stand elsewhere. */
  toolbarbtns?: unknown[]
  headeredit?: unknown
  modelfields?: unknown[]
  /** Moves the values of a column that is pointed at another field, and gives the settings that the column has there. */
  pointcolumn?: (field: string, target: ModelField) => Partial<GridColumn>
  /** A reference has written these fields of a row; `before` holds what stood there. */
  referwritten?: (row: Row, before: Row, written: readonly string[]) => void
  /** Adds and removes rows, where these don't belong to the host's record. */
  rowkeeper?: RowKeeper
  /** What is ticked stays so while other rows are in the list. */
  keepspicks?: boolean
  /** There is no row of sums, whatever the columns say. */
  nosums?: boolean
  /** The last filter of the rows of a page. */
  userfilterfun?: (rows: Row[]) => Row[]
  /** Some embedding components give these; they count for nothing. */
  pagecount?: unknown
  rowtemplate?: unknown
}

/** What a grid's events say of a column. */
export interface EventColumn {
  property?: string | undefined
  label?: string | undefined
  columnKey?: unknown
}

/**
 * A grid is a plain reactive object, as its host is: scripts run as it, cells and hosts find it, and its views draw it.
 * Rows in `…Rows` members are raw, for the grid's own code; all other members hand out reactive ones. How they follow
 * from each other is drawn in `features/rows.ts`.
 */
export interface Grid extends GridMembers, ScriptNames {}

/** What the grid's own code works with. Where scripts know a member too, it mostly has their name. */
export interface GridMembers
  extends
    Omit<GridHandle, 'beforrefer1' | 'afteraddrow1' | 'cellvaluechanged' | 'editedCell' | 'openEditor'>,
    GridState,
    MembersOf<typeof features>,
    ScriptLibrary {}

export interface GridState {
  /** Cells and scripts find their grid by this mark. */
  tableflag: '1'
  config: TableDescriptor
  props: GridProps
  parent: Host | null
  form: Host | Record<string, never>
  /** What is still becoming of its rows: the ledger of its host. */
  pending: Pending
  /** Whose lists it shows and pages through: those of the portal part around it, else its host's. */
  listHost: Host | null
  /** Scripts know the table control by this name: it is the grid. */
  mytable: Grid
  /** Whose data set its rows are: that of the part, or of the host around it. */
  readonly rowHost: Host | null
  /** What that data set tells of its fields. Queries tell nothing. */
  readonly rowSource: RowSource | undefined
  /** The page is as narrow as a phone's, until a tablet is turned. */
  isPhone: boolean
  /** There the rows are a list of cards, unless the design wants the table. */
  readonly isPhoneList: boolean
  /** The rows are a body of the record that the host edits. */
  readonly isRecordBody: boolean
  readonly uiSize: string
}

/** One feature: the members that it gives a grid. Other members are called through `grid`: scripts may replace them. */
export type GridFeature<Members> = (grid: Grid) => Provided<Members>

/** All that a list of features gives. */
type MembersOf<Features> = Features extends readonly [GridFeature<infer Members>, ...infer Others]
  ? Members & MembersOf<Others>
  : unknown
