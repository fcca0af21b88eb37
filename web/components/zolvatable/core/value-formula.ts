import { isBlank } from '@common/blank'
import type { GridColumn } from '@common/design'
import { showsNumbers } from '@common/fields/value-kinds'
import { fixedText, patternDigits } from '@/lib/format/numbers'
import { compileScript, scriptFault } from '@/lib/scripts/compile'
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
  const script = compileScript({
    owner,
    name: formula,
    params: ['$value', '$text'],
    body: scriptOf(formula),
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

const scriptOf = (formula: string) =>
  `return (${formula.replace(
    /(['"]?)\{([^{}\s;]+)\}\1/g,
    (_match, quote: string, field: string) => `(${quote ? '$text' : '$value'}(${JSON.stringify(field)}))`,
  )}\n)`

/** Why a formula can't be read, for whoever writes it. */
export const valueFormulaFault = (formula: string) =>
  formula.trim() ? scriptFault(scriptOf(formula)) : undefined

export function tellFault(error: unknown): void {
  console.error('列公式计算错误', error)
}

function asOperand(value: unknown): unknown {
  if (value === null || ['undefined', 'boolean', 'number'].includes(typeof value)) return value
  const number = typeof value === 'string' && value.trim() ? Number(value) : NaN
  if (Number.isNaN(number)) throw new TypeError(`"${textOf(value)}" is no number`)
  return number
}

/** Binary arithmetic leaves traces far behind the digits that anybody means. */
const withoutTraces = (result: unknown) =>
  typeof result === 'number' ? Number(result.toPrecision(15)) : result

/** The result as its column keeps it. */
export function formulaResult(column: GridColumn, result: unknown, digits: number): unknown {
  if (result === Infinity || result === -Infinity) {
    console.error('列公式计算异常，被除数为0')
    return null
  }
  if (!showsNumbers(column)) return withoutTraces(result)
  const number = isBlank(result) ? NaN : Number(result)
  return Number.isNaN(number) ? null : Number(fixedText(number, digits))
}

/** Whether a column's own value follows from other fields. */
export const hasOwnFormula = ({ formula, field, targetfield }: GridColumn): boolean =>
  !!field && !!textOf(formula).trim() && (isBlank(targetfield) || targetfield === field)

/** Whether a column writes both numbers alike: others may keep more decimals. */
export function isWrittenAlike({ viewformatter }: GridColumn, one: number, other: number): boolean {
  const digits = isBlank(viewformatter) ? 2 : patternDigits(viewformatter)
  return fixedText(one, digits) === fixedText(other, digits)
}

/** What works out a field of a row when others have changed. */
export interface FieldFormula {
  /** The field that gets the result. */
  field: string
  names: ReadonlySet<string>
  triggers: ReadonlySet<string>
}

/**
 * Gives the formulas to run when fields have changed, each once and after those that it builds on. What a formula writes
 * sets off the next ones. Where fields compute each other the circle isn't followed.
 */
export function formulaOrder<Entry extends FieldFormula>(
  entries: readonly Entry[],
): (changed: readonly string[]) => readonly Entry[] {
  const known = new Map<string, readonly Entry[]>()

  /** The formulas that a change of these fields runs, and what these set off in turn. */
  function dueFor(changed: readonly string[], mayFollow: (next: Entry, from: Entry) => boolean): Set<Entry> {
    const due = new Set(entries.filter(({ triggers }) => changed.some((field) => triggers.has(field))))
    for (const from of due) {
      for (const next of entries) if (next.triggers.has(from.field) && mayFollow(next, from)) due.add(next)
    }
    return due
  }

  function order(changed: readonly string[]): readonly Entry[] {
    const due = dueFor(changed, (next, from) => {
      const isCircle = () => [...dueFor([next.field], () => true)].some(({ field }) => field === from.field)
      return !changed.includes(next.field) && !isCircle()
    })
    let left = entries.filter((entry) => due.has(entry))
    const ordered: Entry[] = []
    while (left.length) {
      const isReady = (entry: Entry) =>
        left.every((other) => other === entry || !entry.names.has(other.field))
      // Where fields compute each other, the first formula begins.
      const next = left.find(isReady) ?? left[0]
      if (next) ordered.push(next)
      left = left.filter((entry) => entry !== next)
    }
    return ordered
  }

  return (changed) => {
    const key = changed.length === 1 ? (changed[0] ?? '') : changed.join('\n')
    let found = known.get(key)
    if (!found) known.set(key, (found = order(changed)))
    return found
  }
}

/** Those that a formula can name by their titles. One title may be the beginning of another. */
const byTitle = (columns: readonly GridColumn[]) =>
  columns
    .filter(({ label, field }) => label && field)
    .sort((a, b) => textOf(b.label).length - textOf(a.label).length)

/** The script of a formula column: designers name its columns by their titles, "数据列.数量". */
export function withFields(formula: string, columns: readonly GridColumn[]): string {
  return byTitle(columns).reduce(
    (text, { label, field }) => text.replaceAll(`数据列.${label}`, () => `item.${field}`),
    formula,
  )
}

/** The same formula, when the only column of a title gets another one. */
export function withTitle(
  formula: string,
  columns: readonly GridColumn[],
  [from, to]: [string, string],
): string {
  const titles = byTitle(columns).map(({ label }) => textOf(label))
  if (titles.filter((title) => title === from).length !== 1) return formula
  const [start = '', ...named] = formula.split('数据列.')
  const renamed = named.map((text) =>
    titles.find((title) => text.startsWith(title)) === from ? to + text.slice(from.length) : text,
  )
  return [start, ...renamed].join('数据列.')
}
