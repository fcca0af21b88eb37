import { computed, reactive, watch } from 'vue'
import { isBlank } from '@common/blank'
import type { GridColumn } from '@common/design'
import { columnKind } from '@common/fields/column-kinds'
import { showsNumbers } from '@common/fields/value-kinds'
import { formulaFields, formulaTriggers } from '@common/formula-fields'
import { fixedText } from '@/lib/format/numbers'
import { compileScript, type Script } from '@/lib/scripts/compile'
import type { Row } from '@/components/host/host'
import { asNumber } from '@/components/host/record/field-values'
import { entriesSince } from '@/components/host/record/written'
import { amountOf } from '../core/amount'
import { isNumberColumn } from '../core/cell-form'
import { columnIdentity } from '../core/layout'
import { textOf } from '@/lib/format/text'
import {
  compileValueFormula,
  formulaOrder,
  formulaResult,
  hasOwnFormula,
  tellFault,
  withFields,
  type FieldFormula,
  type ValueFormula,
} from '../core/value-formula'
import type { GridFeature } from '../grid'
import { hasField } from './editing'

export interface Formulas {
  /** The columns whose stored values follow from other fields of the row. */
  readonly formulacols: GridColumn[]
  /** Works out the fields that depend on another one, after that was edited. */
  formulaExecute(field: string, row: Row): void
  referWritten(row: Row, before: Row, written: readonly string[], entered?: string): void
  /**
   * Runs a script that follows an entry. It may take the entry back, or write into other fields of the row: formulas follow
   * at once, and leave alone what was entered and what the script has written itself.
   */
  followScript(row: Row, entered: string, script: () => unknown): Promise<unknown>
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

  /** Hands over what a formula makes of these values, unless it can't tell. */
  function evaluate(formula: unknown, values: Row, take: (result: unknown) => void): void {
    try {
      const evaluated = valueFormula(textOf(formula))
      if (evaluated) take(evaluated(values))
    } catch (error) {
      tellFault(error)
    }
  }

  function compute(column: GridColumn, row: Row): void {
    evaluate(column.formula, row, (result) => {
      row[column.field ?? ''] = formulaResult(column, result, grid.formulaDigits(column))
    })
  }

  /** For a column that writes its result into another field. What is missing counts as 0 there. */
  function computeTarget({ formula, targetfield }: GridColumn, row: Row): void {
    const target = textOf(targetfield)
    const fields = [...formulaFields(formula)]
    if (![target, ...fields].every((field) => hasField(grid, row, field))) return
    const numbers = Object.fromEntries(fields.map((field) => [field, Number(row[field] || 0)]))
    const digits = grid.formulaDigits(grid.columnsByField[target] ?? {})
    evaluate(formula, numbers, (answer) => {
      const result = Number(answer)
      if (Number.isFinite(result)) row[target] = Number(fixedText(result, digits))
    })
  }

  interface Formula extends FieldFormula {
    run(row: Row): void
  }

  /** What follows from a quantity in its line does so in a pivoted row, once for each value that heads columns. */
  function pivotFormulas(): Formula[] {
    if (!grid.pivotPlan) return []
    const measures = grid.pivotPlan.measures.map(({ field }) => field)
    const columns = grid.config.cols.filter(hasOwnFormula)
    return grid.allColumns.flatMap(({ field: cell = '', measure = cell }) => {
      const column = columns.find(({ field }) => field === measure)
      if (!column || !measures.includes(textOf(measure))) return []
      const value = cell.slice(0, -textOf(measure).length)
      const inRow = (field: string) => (measures.includes(field) ? value + field : field)
      const names = formulaFields(column.formula)
      const read = measures.filter((field) => names.has(field))
      const run = (row: Row) => {
        const line = { ...row, ...Object.fromEntries(measures.map((field) => [field, row[inRow(field)]])) }
        // An empty cell is no line, and an amount of 0 would make it one.
        if (read.every((field) => isBlank(line[field]))) line[textOf(measure)] = null
        else compute(column, line)
        row[cell] = line[textOf(measure)]
      }
      const here = (fields: ReadonlySet<string>) => new Set([...fields].map(inRow))
      return [{ field: cell, names: here(names), triggers: here(formulaTriggers(column)), run }]
    })
  }

  const allFormulas = computed<Formula[]>(() => {
    const withTarget = grid.config.cols.filter(
      ({ field, formula, targetfield }) => field && formula && targetfield,
    )
    return [
      ...withTarget.map((column) => ({
        field: textOf(column.targetfield),
        names: formulaFields(column.formula),
        triggers: new Set([column.field ?? '']),
        run: (row: Row) => computeTarget(column, row),
      })),
      ...grid.formulacols.map((column) => ({
        field: column.field ?? '',
        names: formulaFields(column.formula),
        triggers: formulaTriggers(column),
        run: (row: Row) => compute(column, row),
      })),
      ...pivotFormulas(),
    ]
  })

  const orderOf = computed(() => formulaOrder(allFormulas.value))

  let isComputing = false

  function run(due: readonly Formula[], row: Row): void {
    isComputing = true
    try {
      for (const formula of due) formula.run(row)
    } finally {
      isComputing = false
    }
  }

  /** What formulas read and write. */
  const followedFields = computed(() => [
    ...new Set(allFormulas.value.flatMap(({ field, triggers }) => [field, ...triggers])),
  ])

  const isNumber = computed(() =>
    Object.entries(grid.columnsByField).map(([field, column]) => [field, showsNumbers(column)] as const),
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
    formulacols: computed(() => (grid.isPivoted ? [] : grid.config.cols.filter(hasOwnFormula))),
    formulaExecute(field, row) {
      grid.following([row], field)(() => run(orderOf.value([field]), reactive(row)))
    },
    referWritten(row, before, written, entered) {
      // Lists may name their numbers as texts.
      for (const field of written)
        if (isNumberColumn(grid.columnsByField[field])) row[field] = asNumber(row[field])
      grid.props.referwritten?.(row, before, written)
      const changed = written.filter(
        (field) => field !== entered && textOf(row[field]) !== textOf(before[field]),
      )
      const due = orderOf.value(entered ? [entered, ...changed] : changed)
      const formulas = due.filter((formula) => !written.includes(formula.field))
      const follow = grid.following([row], entered ?? written[0] ?? '')
      follow(() => run(formulas, reactive(row)))
    },
    async followScript(row, entered, script) {
      const fields = followedFields.value
      const line = reactive(row)
      const read = () => fields.map((field) => line[field])
      const own = new Set([entered])
      const isEntered = entriesSince(row)
      let held = read()
      const follow = (now: unknown[]) => {
        const changed = fields.filter((_, place) => textOf(now[place]) !== textOf(held[place]))
        held = now
        if (isComputing) return
        for (const field of changed) {
          own.add(field)
          // No formula takes an empty text for a number.
          if (line[field] === '' && isNumberColumn(grid.columnsByField[field])) line[field] = null
        }
        // Formulas follow by themselves what somebody enters meanwhile.
        const written = changed.filter((field) => !isEntered(field))
        run(
          orderOf.value(written).filter(({ field }) => !own.has(field)),
          line,
        )
      }
      const stop = watch(read, follow, { flush: 'sync' })
      try {
        return await script()
      } finally {
        stop()
      }
    },
    setFormulaCol() {
      for (const column of grid.config.cols) {
        if (!columnKind(column).isComputed) continue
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
          isNumeric ? amountOf(row[field] || 0) : (row[field] ?? ''),
        ]),
      ),
  }
}
