import { isFormatted, linesOf } from '../../common/formatted-text'
import { onceFor } from '../../common/read-once'
import { fixedText, groupedText, plainText } from '../../common/rounding'
import { typed, type Typed } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import { codesIn, knownCodes, pathTexts, valuesIn } from '../../common/values-in'
import { writtenDates, writtenNumber } from '../../common/written'
import type { SqlValue } from '../core/database'
import { flagChoices, type ModelField } from './model'

/** The names that values have, those of yes and no among them. */
export const choicesOf = ({ type, choices }: ModelField) =>
  choices ?? (type === 'flag' ? flagChoices : undefined)

/** What stands for a text that its forms hide. */
const hiddenText = '••••••'

type Choices = NonNullable<ModelField['choices']>

const noChoices: Choices = []
/** Exports ask for those of each cell. */
const namesOf = onceFor((choices: Choices) => {
  const names = new Map(choices.map(({ code, name }) => [code, name]))
  return { names, known: knownCodes(names.keys()) }
})

const figures = /^[\d/:-]+$/

/** A figure of a column that is summed up, or its sum: neither is a year or a code. */
export function figureText(
  { shownDigits, precision: digits = shownDigits }: ModelField,
  value: number,
): string {
  return groupedText(digits === undefined ? plainText(value) : fixedText(value, digits))
}

/** A value as people read it, each of several choices by itself. The names of choices can be translated. */
export function shownParts(field: ModelField, value: SqlValue): (string | Typed)[] {
  if (value === null) return []
  const { type, precision = field.shownDigits, drawnAs, datePattern } = field
  const choices = choicesOf(field)
  if (field.isSummed && typeof value === 'number' && !choices && drawnAs !== 'secret')
    return [typed(figureText(field, value))]
  if (type === 'number' && precision !== undefined && !choices) {
    return [typed(writtenNumber(Number(value), precision))]
  }
  const text = String(value)
  if (drawnAs === 'secret') return text ? [typed(hiddenText)] : []
  const { names, known } = namesOf(choices ?? noChoices)
  const paths = names.has(text) ? undefined : pathTexts(text)
  if (paths) return paths.map(typed)
  if (isFormatted(text)) return [typed(linesOf(text).trim())]
  // Without the seconds, as everywhere.
  const length = type === 'datetime' ? writtenDates.datetime.length : datePattern?.length
  if (!choices) return [typed(type !== 'text' || figures.test(text) ? text.slice(0, length) : text)]
  const codes = type === 'list' ? valuesIn(text) : codesIn(text, known, field.isSeveral)
  return codes.map((code) => names.get(code) ?? typed(code))
}

/** A value by itself, as it stands between what its form has around it. */
export const withAffixes = ({ affixes: [before, behind] = ['', ''] }: ModelField, text: string): string =>
  text && [before, text, behind].filter(Boolean).join(' ')

/** The same for plain texts, which have no room for pictures, files and formats. */
export function plainParts(field: ModelField, value: SqlValue, most = Infinity): (string | Typed)[] {
  const { type, drawnAs } = field
  const isPicture = type === 'text' && /^data:image\//i.test(String(value))
  if (isPicture || drawnAs === 'files') return []
  return shownParts(field, value)
    .map((part) => (typeof part === 'string' ? part : typed(shortened(part.typed, most))))
    .filter((part) => part !== '' && (typeof part === 'string' || part.typed !== ''))
}
