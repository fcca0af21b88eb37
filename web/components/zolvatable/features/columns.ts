import { computed, type ComputedRef } from 'vue'
import { isBlank } from '@common/blank'
import { columnsByField, isOff, isOn, type GridColumn } from '@common/design'
import { columnKind, dataField, drawnFields, isReadable } from '@common/fields/column-kinds'
import { say } from '@common/sentence'
import { toast } from '@/lib/messages'
import { compileEvent } from '@/lib/scripts/events'
import { columnTree, isColumnGroup, leafColumns, type ColumnOrGroup, type LeafColumn } from '../core/columns'
import { fromLeft } from '../core/header'
import { textOf } from '@/lib/format/text'
import { columnVisible } from '../events'
import type { GridFeature } from '../grid'

export interface Columns {
  /** Fields that the host has hidden. */
  userhiddencols: string[]
  /** `allColumns` in their order, without the hidden ones; those with the same upper header are one entry. */
  readonly columnTree: ColumnOrGroup[]
  /** The columns that have cells now, from left to right. The table gives them widths and places: `placeColumns`. */
  readonly drawnColumns: LeafColumn[]
  /** For whoever knows nothing but a field: several columns may show one. */
  readonly columnsByField: Record<string, GridColumn>
  /** Some column that is shown can be edited: only then are there editors and live check boxes. */
  readonly canedit: boolean
  /** Some column can be edited, shown or hidden. */
  readonly hasEditCols: boolean
  /** Rows have check boxes; and only one of them can be ticked. */
  readonly isSelectable: boolean
  readonly singlesel: boolean
  /** The design's own columns that people see, from left to right. */
  readonly shownColumns: GridColumn[]
  /** Whether people see a column, in the table and wherever else its data is listed: it is switched on and no formula hides it. */
  isColumnShown(column: GridColumn): boolean
  /** Whether the form of a row has a column: there a formula also shows what its design has switched off. */
  isInRowForm(column: GridColumn): boolean
  /**
   * What a formula or a step of an approval keeps from this user: no dialog or analysis offers it. Columns that are only
   * switched off are there for them.
   */
  readonly withheldFields: ReadonlySet<string>
  /** Whether a column holds data that nobody has taken from the user. */
  isOpenData(column: GridColumn): boolean
}

/** The answer of a formula that could not tell. */
const failure = Symbol('failure')

/** Formulas run with every drawing: each fault is told once. */
function faultTeller() {
  const told = new Set<string>()
  return ({ label = '' }: GridColumn, error: unknown): typeof failure => {
    const reason = error instanceof Error ? error.message : String(error)
    if (!told.has(label + reason)) {
      told.add(label + reason)
      console.error(`列[${label}]显示表达式代码错误,原因:${reason}`)
      toast.warning(say`列 [${label}] 显示表达式代码错误,原因:${reason}`)
    }
    return failure
  }
}

export const columns: GridFeature<Columns> = (grid) => {
  /**
   * Their answers, which many ask for with every entry. Each runs again when something that it has read changes, and when
   * columns do: scripts may have changed plain variables with them.
   */
  const formulas = new Map<string, ComputedRef<unknown> | undefined>()
  const tellFault = faultTeller()

  function formulaOf(column: GridColumn): ComputedRef<unknown> | undefined {
    const body = textOf(column.visibleformula)
    if (!body || grid.props.bdev) return undefined
    if (!formulas.has(body)) {
      const onError = (error: unknown) => tellFault(column, error)
      const options = { owner: grid.config.name, host: grid, onCompileError: onError, onError }
      const script = compileEvent(columnVisible, column, options)
      const followColumns = () => grid.config.cols.map(({ visible }) => visible)
      formulas.set(body, script && computed(() => followColumns() && script()))
    }
    return formulas.get(body)
  }

  const fieldsIn = (columns: readonly GridColumn[]) => columns.flatMap(drawnFields)

  const selectionColumn = computed(() => grid.config.cols.find((column) => columnKind(column).isTicked))

  return {
    userhiddencols: [],
    columnTree: computed(() => columnTree(grid.allColumns)),
    drawnColumns: computed(() =>
      leafColumns(fromLeft(grid.columnTree)).filter(
        ({ column, group }) => (!group || isReadable(column)) && grid.isColumnShown(column),
      ),
    ),
    shownColumns: computed(() =>
      leafColumns(fromLeft(columnTree(grid.config.cols)))
        .map(({ column }) => column)
        .filter((column) => grid.isColumnShown(column)),
    ),
    columnsByField: computed(() =>
      columnsByField(
        grid.isPivoted ? [...grid.config.cols, ...grid.allColumns] : grid.config.cols,
        (column) => grid.isInRowForm(column),
      ),
    ),
    canedit: computed(() =>
      grid.config.cols.some(({ visible, editable }) => !isOff(visible) && isOn(editable)),
    ),
    hasEditCols: computed(() => grid.config.cols.some(({ editable }) => isOn(editable))),
    isSelectable: computed(() => !!selectionColumn.value),
    // The same list of a reference form serves fields that take one row and fields that take several.
    singlesel: computed(
      () =>
        isOn(selectionColumn.value?.singlesel) &&
        !(isOn(grid.config.isrefer) && isOn(grid.parent?.formpara?.multisel)),
    ),
    isColumnShown: (column) => !isOff(column.visible) && grid.isInRowForm(column),
    isInRowForm(column) {
      if (isColumnGroup(column)) return column.cols.some(({ visible }) => !isOff(visible))
      if (column.withheld && isOff(column.visible)) return false
      const formula = formulaOf(column)
      const answer = formula ? formula.value : failure
      return answer === failure ? !isOff(column.visible) : !!answer
    },
    isOpenData(column) {
      const field = dataField(column)
      return !!field && !grid.withheldFields.has(field)
    },
    withheldFields: computed(() => {
      const { cols } = grid.config
      const open = new Set(fieldsIn(cols.filter(grid.isInRowForm)))
      const withheld = cols.filter(
        (column) => !grid.isInRowForm(column) && (column.withheld || !isBlank(column.visibleformula)),
      )
      return new Set(fieldsIn(withheld).filter((field) => !open.has(field)))
    }),
  }
}
