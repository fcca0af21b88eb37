import { computed } from 'vue'
import { columnsByField, isOff, isOn, type GridColumn } from '@common/design'
import { say } from '@common/sentence'
import { toast } from '@/lib/messages'
import type { Script } from '@/lib/scripts/compile'
import { compileEvent } from '@/lib/scripts/events'
import { columnTree, isColumnGroup, leafColumns, type ColumnOrGroup, type LeafColumn } from '../core/columns'
import { textOf } from '@/lib/format/text'
import { columnVisible } from '../events'
import type { GridFeature } from '../grid'

export interface Columns {
  /** Fields that the host has hidden. */
  userhiddencols: string[]
  /** `allColumns` in their order, without the hidden ones; those with the same upper header are one entry. */
  readonly columnTree: ColumnOrGroup[]
  /** The columns that have cells now. The table gives them widths and places: `placeColumns`. */
  readonly visibleColumns: LeafColumn[]
  /** For whoever knows nothing but a field: several columns may show one. */
  readonly columnsByField: Record<string, GridColumn>
  /** Some column that is shown can be edited: only then are there editors and live check boxes. */
  readonly canedit: boolean
  /** Some column can be edited, shown or hidden. */
  readonly hasEditCols: boolean
  /** Rows have check boxes; and only one of them can be ticked. */
  readonly isSelectable: boolean
  readonly singlesel: boolean
  colVisible(column: GridColumn): boolean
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
  const formulas = new Map<string, Script | undefined>()
  const tellFault = faultTeller()

  function formulaOf(column: GridColumn): Script | undefined {
    const body = textOf(column.visibleformula)
    if (!body || grid.props.bdev) return undefined
    if (!formulas.has(body)) {
      const onError = (error: unknown) => tellFault(column, error)
      const options = { owner: grid.config.name, host: grid, onCompileError: onError, onError }
      formulas.set(body, compileEvent(columnVisible, column, options))
    }
    return formulas.get(body)
  }

  const selectionColumn = computed(() => grid.config.cols.find(({ coltype }) => coltype === 'selection'))

  return {
    userhiddencols: [],
    columnTree: computed(() => columnTree(grid.allColumns)),
    visibleColumns: computed(() =>
      leafColumns(grid.columnTree).filter(({ column, group }) =>
        group && column.coltype ? ['link', 'formula'].includes(column.coltype) : grid.colVisible(column),
      ),
    ),
    columnsByField: computed(() =>
      columnsByField(
        grid.isPivoted ? [...grid.config.cols, ...grid.allColumns] : grid.config.cols,
        (column) => grid.colVisible(column),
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
    colVisible(column) {
      if (isColumnGroup(column)) return column.cols.some(({ visible }) => !isOff(visible))
      const formula = formulaOf(column)
      const answer = formula ? formula() : failure
      return answer === failure ? !isOff(column.visible) : !!answer
    },
  }
}
