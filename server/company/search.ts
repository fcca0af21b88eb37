import type { Sql } from '../core/database'
import { isNumber, type ModelField } from './model'
import { caseless, fitting, hasOtherLetters, holding } from './patterns'
import { choicesOf } from './value-words'
import {
  codesOf,
  columnOf,
  fittingNumber,
  holdsText,
  innerComma,
  numberText,
  separated,
  sharingOf,
} from './where'

/** Rows of which one of these fields shows the text in its cells. */
export function searchOf(search: string, fields: readonly ModelField[]): Sql {
  const text = search.trim()
  if (!text) return { text: '1', values: [] }
  const tests = fields.flatMap((field) => showing(field, text) ?? [])
  return tests.length ? joined(tests, 'or') : { text: '0', values: [] }
}

export const joined = (tests: readonly Sql[], word: 'and' | 'or'): Sql => ({
  text: `(${tests.map(({ text }) => text).join(` ${word} `)})`,
  values: tests.flatMap(({ values }) => values),
})

/** Nothing where no cell of the field could show the text. */
function showing(field: ModelField, text: string): Sql | undefined {
  const choices = choicesOf(field) ?? []
  const stored = showingStored(field, text)
  return choices.length ? showingNames(field, choices, text, stored) : stored
}

function showingStored(field: ModelField, text: string): Sql | undefined {
  if (holdsText(field)) return holdingOf(field, text)
  if (isNumber(field)) return /^[-\d.,]+$/.test(text) ? fittingNumber(field, holding(text)) : undefined
  const date = text.replaceAll('/', '-')
  // Much else that people look for has more digits in a row than a year.
  const isPart = /^[-\d: ]+$/.test(date) && !/\d{5}/.test(date)
  if (!isPart) return undefined
  // People leave out zeros: "2026/4/14".
  const whole = date.replace(/(?<=^\d{4}\b.*[- ])\d(?!\d)/g, '0$&')
  const tests = [...new Set([date, whole])].map((one) => fitting(columnOf(field), holding(one)))
  return joined(tests, 'or')
}

type Choices = NonNullable<ModelField['choices']>

/** Cells show the names of choices, and what is none of them as it is stored. */
function showingNames(field: ModelField, choices: Choices, text: string, stored?: Sql): Sql | undefined {
  const column = holdsText(field) ? columnOf(field) : numberText(columnOf(field))
  const among = (some: Choices, not = ''): Sql => ({
    text: `${column} ${not} in (select value from json_each(?))`,
    values: [JSON.stringify(some.map(({ code }) => code))],
  })
  const part = caseless(text)
  const named = choices.filter(({ name }) => caseless(name).includes(part))
  const tests = named.length ? [among(named)] : []
  if (stored) {
    const [near, ...more] =
      holdsText(field) && field.isSeveral !== false
        ? showingSeveral(field, { choices, named }, text, stored)
        : [stored]
    tests.push(joined([near, among(choices, 'not'), ...more], 'and'))
  }
  return tests.length ? joined(tests, 'or') : undefined
}

/** Whatever its type, a text may hold several choices. */
function showingSeveral(
  field: ModelField,
  { choices, named }: Record<'choices' | 'named', Choices>,
  text: string,
  stored: Sql,
): [Sql, Sql] {
  const hasSeveral: Sql = { text: `instr(${columnOf(field)}, ',')`, values: [] }
  const codes = named.map(({ code }) => code)
  const hasNamed = codes.length ? [joined([hasSeveral, sharingOf(field, codes)], 'and')] : []
  const joinedText = withCommas(text)
  const texts = [...new Set([text, joinedText])]
  const shown = joined(
    texts.map((one) => fitting('_shown', holding(one))),
    'or',
  )
  const isSeveral = joinedText.includes(',')
  const own = separated('_stored', codesOf({ ...field, choices }))
  return [
    // Tells quickly of most rows that they show something else.
    text.includes(',') ? hasSeveral : joined([stored, ...(isSeveral ? [hasSeveral] : hasNamed)], 'or'),
    {
      text: `exists (select 1 from (${namesIn(columnOf(field), own.text)}) where ${shown.text})`,
      values: [
        ...own.values,
        JSON.stringify(choices.map(({ code, name }) => [code, withCommas(name)])),
        ...shown.values,
      ],
    },
  ]
}

/** Cells join names in the way of their language: "红、绿", "red, green". */
const withCommas = (text: string) => text.replace(/, |[，、]/g, ',')

/**
 * What cells show for the codes in a column, joined by ",": the rule of `codesIn`. It takes the choices, as pairs of code
 * and name. The columns of "json_each" would hide fields called "key", "value" or "type".
 */
const namesIn = (column: string, held: string): string =>
  `select iif(count(_name), group_concat(coalesce(_name, value)), _stored) as _shown
    from (select ${column} as _stored), json_each(${partsOf(held)})
    left join (select value ->> 0 as _code, value ->> 1 as _name from json_each(?)) on _code = value
    where value <> ''`

const partsOf = (text: string): string =>
  `replace(replace(json_array(${text}), ',', '","'), '${innerComma}', ',')`

/** Rows whose field has this text in it, letter for letter. */
export function holdingOf(field: ModelField, text: string): Sql {
  const column = columnOf(field)
  const held = fitting(column, holding(text))
  if (text.length < (field.numberLength ?? Infinity) || hasOtherLetters(text)) return held
  // Besides a whole number itself, only the few that are longer can hold it.
  return {
    text: `(length(${column}) = length(?) and ${column} = ? collate nocase
      or likelihood(length(${column}) > length(?), 0.0001) and ${held.text})`,
    values: [text, text, text, ...held.values],
  }
}
