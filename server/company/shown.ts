import { typed, type Typed } from '../../common/sentence'
import { writtenDates, writtenNumber } from '../../common/written'
import type { SqlValue } from '../core/database'
import { flagChoices, type ModelField } from './model'

/** The names that values have, those of yes and no among them. */
export const choicesOf = ({ type, choices }: ModelField) =>
  choices ?? (type === 'flag' ? flagChoices : undefined)

/** A value as people read it, each of several choices by itself. The names of choices can be translated. */
export function shownParts(field: ModelField, value: SqlValue): (string | Typed)[] {
  if (value === null) return []
  const { type, precision = field.shownDigits } = field
  const choices = choicesOf(field)
  if (type === 'number' && precision !== undefined && !choices) {
    return [typed(writtenNumber(Number(value), precision))]
  }
  const text = String(value)
  // Without the seconds, as everywhere.
  if (!choices) return [typed(type === 'datetime' ? text.slice(0, writtenDates.datetime.length) : text)]
  const names = new Map(choices.map(({ code, name }) => [code, name]))
  const codes = names.has(text) ? [text] : text.split(',')
  // Other texts may hold commas of their own.
  const isSeveral = type === 'list' || codes.every((code) => names.has(code))
  return isSeveral ? codes.map((code) => names.get(code) ?? typed(code)) : [typed(text)]
}
