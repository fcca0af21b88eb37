import { computed } from 'vue'
import { isOff, isOn, type GridColumn, type TableDescriptor } from '@common/design'
import { asMarkup } from '@/kit/escape'
import { msg } from '@/lib/messages'
import type { Script } from '@/lib/scripts/compile'
import { compileEvent } from '@/lib/scripts/events'
import {
  columnsByField,
  displayColumns,
  isGroup,
  leafColumns,
  type DisplayColumn,
  type ShownColumn,
} from '../core/columns'
import { textOf } from '@/lib/format/text'
import { columnVisible } from '../events'
import type { GridFeature } from '../grid'

export interface Columns {
  /** Fields that the host has hidden. */
  userhiddencols: string[]
  /** The descriptor as it is drawn: its columns ordered, grouped and without the hidden ones. */
  readonly gridConfig: TableDescriptor & { cols: DisplayColumn[] }
  /** The columns that have cells now, in the order of the screen. */
  readonly shownColumns: ShownColumn[]
  /** Columns by their fields. */
  readonly colobj: Record<string, GridColumn>
  /** Some column can be edited: only then are there editors and live check boxes. */
  readonly canedit: boolean
  /** The same with hidden columns. */
  readonly hasEditCols: boolean
  readonly multiselect: boolean
  readonly singlesel: boolean
  colVisible(column: GridColumn): boolean
  fieldEditable(field: string): boolean
}

/** The answer of a formula that could not tell. */
const failure = Symbol('failure')

/** Formulas run with every drawing: each fault is told once. */
function faultTeller() {
  const told = new Set<string>()
  return ({ label = '' }: GridColumn, error: unknown): typeof failure => {
    const reason = error instanceof Error ? error.message : String(error)
    const fault = `显示表达式代码错误,原因:${reason}`
    if (!told.has(label + fault)) {
      told.add(label + fault)
      console.error(`列[${label}]${fault}`)
      msg(asMarkup(`列 [${label}] ${fault}`), 4)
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

  // Apart from the descriptor's other keys: each list load writes some, and must not draw the columns anew.
  const entries = computed(() => displayColumns(grid.shownCols))
  const selectionColumn = computed(() => grid.config.cols.find(({ coltype }) => coltype === 'selection'))

  return {
    userhiddencols: [],
    gridConfig: computed(() => ({ ...grid.config, cols: entries.value })),
    shownColumns: computed(() =>
      leafColumns(entries.value).filter(({ column, group }) =>
        group && column.coltype ? ['link', 'formula'].includes(column.coltype) : grid.colVisible(column),
      ),
    ),
    colobj: computed(() =>
      columnsByField(grid.isPivoted ? [...grid.config.cols, ...grid.shownCols] : grid.config.cols),
    ),
    canedit: computed(() =>
      grid.config.cols.some(({ visible, editable }) => !isOff(visible) && isOn(editable)),
    ),
    hasEditCols: computed(() => grid.config.cols.some(({ editable }) => isOn(editable))),
    multiselect: computed(() => !!selectionColumn.value),
    // The same list of a reference form serves fields that take one row and fields that take several.
    singlesel: computed(
      () =>
        isOn(selectionColumn.value?.singlesel) &&
        !(isOn(grid.config.isrefer) && isOn(grid.parent?.formpara?.multisel)),
    ),
    colVisible(column) {
      if (isGroup(column)) return column.cols.some(({ visible }) => !isOff(visible))
      const formula = formulaOf(column)
      const answer = formula ? formula() : failure
      return answer === failure ? !isOff(column.visible) : !!answer
    },
    fieldEditable: (field) => !grid.userhiddencols.includes(field),
  }
}
