import { computed, reactive } from 'vue'
import { isBlank } from '@common/blank'
import type { GridColumn } from '@common/design'
import { compileScript, type Script } from '@/lib/scripts/compile'
import type { Row } from '@/components/host/host'
import { asNumber } from '@/components/host/record/field-values'
import { isNumberColumn } from '../core/cell-form'
import { columnIdentity } from '../core/layout'
import { textOf } from '@/lib/format/text'
import {
  compileValueFormula,
  formulaOrder,
  formulaResult,
  tellFault,
  withFields,
  type ValueFormula,
} from '../core/value-formula'
import type { GridFeature } from '../grid'

export interface Formulas {
  /** The columns whose stored values follow from other fields of the row. */
  readonly formulacols: GridColumn[]
  /** Works out the columns that depend on a field, after it was edited. */
  formulaExecute(field: string, row: Row): void
  /** The same for the fields that a reference has changed. What it has written itself stays. */
  referWritten(row: Row, before: Row, written: readonly string[]): void
  /** Compiles the scripts of formula columns, whose cells show what they return. */
  setFormulaCol(): void
  /** What the formula column of a key shows for a row. */
  formulaVal(key: unknown, row: Row): unknown
  /** By what a formula column goes in `formulaVal`: its key, if it has one. */
  formulaKey(column: GridColumn): unknown
  /** The row as display formulas read it: numbers are numbers, and nothing is missing. */
  getRowVal(row: Row): Row
}

/** Scripts find the compiled formula of a column by this name. */
const methodName = (key: unknown) => `formulaCol_f${textOf(key).replaceAll('-', '')}`

const tellColumnFormula = (error: unknown) => {
  console.error('公式列公式错误:', error instanceof Error ? error.message : error)
  return ''
}

export const formulas: GridFeature<Formulas> = (grid) => {
  const compiled = new Map<string, ValueFormula | undefined>()

  function valueFormula(formula: string): ValueFormula | undefined {
    if (!compiled.has(formula)) {
      compiled.set(formula, compileValueFormula(formula, { owner: grid.config.name, host: grid }))
    }
    return compiled.get(formula)
  }

  function compute(row: Row, columns: readonly GridColumn[]): void {
    const written = reactive(row)
    for (const column of columns) {
      const formula = valueFormula(textOf(column.formula))
      if (!formula) continue
      try {
        written[column.field ?? ''] = formulaResult(column, formula(written), grid.formulaDigits(column))
      } catch (error) {
        tellFault(error)
      }
    }
  }

  const orderOf = computed(() => formulaOrder(grid.formulacols))

  /** What has changed with a field whose column writes its result into another one. */
  const writtenWith = computed(
    () =>
      new Map(
        grid.config.cols.flatMap(({ field, formula, targetfield }) => {
          const target = textOf(targetfield)
          return field && formula && target && target !== field ? [[field, [field, target]] as const] : []
        }),
      ),
  )

  const isNumber = computed(() =>
    Object.entries(grid.columnsByField).map(
      ([field, { viewtype }]) => [field, viewtype === 'number'] as const,
    ),
  )

  function columnFormula({ label = '', displayFormula }: GridColumn): Script | undefined {
    const text = textOf(displayFormula)
    if (!text.trim()) return undefined
    const script = compileScript({
      owner: grid.config.name,
      name: label,
      params: ['item', 'row'],
      body: withFields(text, grid.config.cols),
      host: grid,
      onCompileError: tellColumnFormula,
      onError: tellColumnFormula,
    })
    return script && ((row) => script(grid.getRowVal(row as Row), row))
  }

  return {
    formulacols: computed(() =>
      grid.isPivoted
        ? []
        : grid.config.cols.filter(
            ({ formula, field, targetfield }) =>
              field && textOf(formula).trim() && (isBlank(targetfield) || targetfield === field),
          ),
    ),
    formulaExecute: (field, row) => compute(row, orderOf.value(writtenWith.value.get(field) ?? [field])),
    referWritten(row, before, written) {
      // Lists may name their numbers as texts.
      for (const field of written)
        if (isNumberColumn(grid.columnsByField[field])) row[field] = asNumber(row[field])
      const changed = written.filter((field) => textOf(row[field]) !== textOf(before[field]))
      const columns = orderOf.value(changed).filter(({ field = '' }) => !written.includes(field))
      compute(row, columns)
    },
    setFormulaCol() {
      for (const column of grid.config.cols) {
        if (column.coltype !== 'formula') continue
        Object.assign(grid, { [methodName(grid.formulaKey(column))]: columnFormula(column) })
      }
    },
    formulaVal(key, row) {
      const method: unknown = Reflect.get(grid, methodName(key))
      return typeof method === 'function' ? (method as Script)(row) : ''
    },
    formulaKey: (column) =>
      isBlank(column.key)
        ? `${textOf(columnIdentity(column))}_${grid.config.cols.indexOf(column)}`
        : column.key,
    getRowVal: (row) =>
      Object.fromEntries(
        isNumber.value.map(([field, isNumeric]) => [
          field,
          isNumeric ? Number(row[field] || 0) : (row[field] ?? ''),
        ]),
      ),
  }
}
