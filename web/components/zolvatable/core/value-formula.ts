import { isBlank } from '@common/blank'
import type { GridColumn } from '@common/design'
import { fixedText } from '@/lib/format/numbers'
import { compileScript } from '@/lib/scripts/compile'
import type { Row } from '@/components/host/host'
import { textOf } from '@/lib/format/text'

/** Gives what a formula makes of a row's values; throws when it can't tell. */
export type ValueFormula = (row: Row) => unknown

/**
 * Reads an expression with fields in braces: "{price}*{count}". Their values enter as numbers, between quotation marks
 * as texts, and never as a part of the script.
 */
export function compileValueFormula(
  formula: string,
  { owner, host }: { owner: string; host: object },
): ValueFormula | undefined {
  const expression = formula.replace(
    /(['"]?)\{([^{}\s;]+)\}\1/g,
    (_match, quote: string, field: string) => `(${quote ? '$text' : '$value'}(${JSON.stringify(field)}))`,
  )
  const script = compileScript({
    owner,
    name: formula,
    params: ['$value', '$text'],
    body: `return (${expression}\n)`,
    host,
    onCompileError: tellFault,
    onError(error) {
      throw error
    },
  })
  return (
    script &&
    ((row) =>
      script(
        (field: string) => asOperand(row[field]),
        (field: string) => textOf(row[field]),
      ))
  )
}

export function tellFault(error: unknown): void {
  console.error('列公式计算错误', error)
}

function asOperand(value: unknown): unknown {
  if (value === null || ['undefined', 'boolean', 'number'].includes(typeof value)) return value
  const number = typeof value === 'string' && value.trim() ? Number(value) : NaN
  if (Number.isNaN(number)) throw new TypeError(`"${textOf(value)}" is no number`)
  return number
}

/** The result as its column keeps it. */
export function formulaResult({ viewtype }: GridColumn, result: unknown, digits: number): unknown {
  if (result === Infinity || result === -Infinity) {
    console.error('列公式计算异常，被除数为0')
    return null
  }
  if (viewtype !== 'number') return result
  const number = isBlank(result) ? NaN : Number(result)
  return Number.isNaN(number) ? null : fixedText(number, digits)
}

/** The columns whose values follow from a field. */
export function dependentColumns(columns: readonly GridColumn[], field: string): GridColumn[] {
  return columns.filter(({ formula, formulafields }) => {
    const triggers = (Array.isArray(formulafields) ? formulafields : textOf(formulafields).split(','))
      .map((trigger) => textOf(trigger).trim())
      .filter(Boolean)
    return textOf(formula).includes(`{${field}}`) && (!triggers.length || triggers.includes(field))
  })
}

/** The script of a formula column: designers name its columns by their titles, "数据列.数量". */
export function withFields(formula: string, columns: readonly GridColumn[]): string {
  const named = columns
    .filter(({ label, field }) => label && field)
    // A title may be the beginning of another one.
    .sort((a, b) => textOf(b.label).length - textOf(a.label).length)
  return named.reduce(
    (text, { label, field }) => text.replaceAll(`数据列.${label}`, () => `item.${field}`),
    formula,
  )
}
