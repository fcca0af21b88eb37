import { typed, type Typed } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import { valuesIn } from '../../common/values-in'
import { writtenDates, writtenNumber } from '../../common/written'
import type { SqlValue } from '../core/database'
import { linesOf } from './formatted-text'
import { flagChoices, type ModelField } from './model'

/** The names that values have, those of yes and no among them. */
export const choicesOf = ({ type, choices }: ModelField) =>
  choices ?? (type === 'flag' ? flagChoices : undefined)

/** A value as people read it, each of several choices by itself. The names of choices can be translated. */
export function shownParts(field: ModelField, value: SqlValue): (string | Typed)[] {
  if (value === null) return []
  const { type, precision = field.shownDigits, drawnAs, datePattern } = field
  const choices = choicesOf(field)
  if (type === 'number' && precision !== undefined && !choices) {
    return [typed(writtenNumber(Number(value), precision))]
  }
  const text = String(value)
  const paths = drawnAs === 'path' && pathsIn(text)
  if (paths) return paths.map(typed)
  // Without the seconds, as everywhere.
  const length = type === 'datetime' ? writtenDates.datetime.length : datePattern?.length
  if (!choices) return [typed(text.slice(0, length))]
  const names = new Map(choices.map(({ code, name }) => [code, name]))
  const codes = names.has(text) ? [text] : valuesIn(text)
  // Other texts may hold commas of their own.
  const isSeveral = type === 'list' || codes.every((code) => names.has(code))
  return isSeveral ? codes.map((code) => names.get(code) ?? typed(code)) : [typed(text)]
}

/** The same for plain texts, which have no room for pictures, files and formats. */
export function plainParts(field: ModelField, value: SqlValue, most = Infinity): (string | Typed)[] {
  const { type, drawnAs } = field
  const isPicture = type === 'text' && /^data:image\//i.test(String(value))
  if (isPicture || drawnAs === 'files') return []
  const plain = drawnAs === 'formatted' ? linesOf(String(value)).trim() : value
  return shownParts(field, plain)
    .map((part) => (typeof part === 'string' ? part : typed(shortened(part.typed, most))))
    .filter((part) => part !== '' && (typeof part === 'string' || part.typed !== ''))
}

/** One way through a tree, or several. Other programs write texts of their own. */
function pathsIn(text: string): string[] | undefined {
  try {
    const stored: unknown = JSON.parse(text)
    if (!Array.isArray(stored)) return undefined
    const paths = (stored.some(Array.isArray) ? stored : [stored]) as unknown[]
    return paths.map((path) => [path].flat().join(' / ')).filter(Boolean)
  } catch {
    return undefined
  }
}
