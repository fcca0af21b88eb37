import { isBlank } from '@common/blank'
import { columnsByField, isOff, type GridColumn } from '@common/design'
import { namedField, writesItself } from '@common/fields/column-kinds'
import { showsNumbers } from '@common/fields/value-kinds'
import { fieldOf } from '@common/fields/field'
import { recordIn } from '@common/record-text'
import type { ColumnWord, ColumnWords } from '@common/wire/column-words'
import { wordsOf } from '@/kit/markup-text'
import { patternDigits } from '@/lib/format/numbers'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'
import { codeNames, editorNames, isFormatted, type NamedValue } from './column-names'
import type { BodyItem, Row, RowSource } from './host'

/** How people know a field of a list. */
export type FieldWords = Required<Omit<ColumnWord, 'digits'>>

const ticks = [
  { code: '0', name: '否' },
  { code: '1', name: '是' },
]

/** What the data source itself calls a field and its choices. */
function sourceWords({ items, items1 }: RowSource, field: string): FieldWords {
  const { title = '', type, choices } = items[field] ?? {}
  if (choices) return { title, choices }
  const [, listed] = /^枚举\$(.*)/s.exec(textOf((items1 as Row | undefined)?.[field])) ?? []
  if (!listed) return { title, choices: type === 'flag' ? ticks : [] }
  // Records with `code` and `name`, one behind the other.
  return { title, choices: recordIn<FieldWords['choices']>(`[${listed}]`) ?? [] }
}

/** By field, what the columns of a list call it. One that is shown counts before a hidden one. */
function columnsOf(columns: readonly GridColumn[]): Map<string, GridColumn> {
  const hidden = columns.filter(({ visible }) => isOff(visible))
  const shown = columns.filter((column) => !hidden.includes(column))
  const found = new Map<string, GridColumn>()
  for (const column of [...shown, ...hidden]) {
    const field = namedField(column)
    if (field && !found.has(field)) found.set(field, column)
  }
  return found
}

function titleOf({ label, parentlabel }: GridColumn): string {
  const texts = [parentlabel, label].map((text) => wordsOf(textOf(text)).trim()).filter(Boolean)
  // Translations know each of the two, and not both together.
  return texts.length > 1 ? texts.map((text) => getLang(text)).join(' ') : (texts[0] ?? '')
}

/** More of them would weigh more than the rows. */
const mostChoices = 1000

function namesIn(column: GridColumn, dataSets: Row): NamedValue[] {
  const own = editorNames(column, dataSets)
  if (!own.length) return isFormatted(column) ? [] : codeNames(column)
  if (fieldOf(column).holds !== 'tick') return own
  // Boxes to tick may have no words of their own.
  return own.map(([value, view], place) => [value, isBlank(view) ? ticks[place]?.name : view])
}

/** The names in the cells, in the language of whoever reads them. */
export function choicesIn(column: GridColumn | undefined, dataSets: Row): FieldWords['choices'] {
  const names = column ? namesIn(column, dataSets).slice(0, mostChoices) : []
  return names.flatMap(([value, name]) =>
    isBlank(value) ? [] : [{ code: textOf(value), name: wordsOf(getLang(textOf(name))) }],
  )
}

/** By the pattern of a column, where the data source leaves open how many decimals its numbers have. */
function digitsIn(column: GridColumn, { precision = -1 }: BodyItem): number | undefined {
  const isOpen = showsNumbers(column) && !isBlank(column.viewformatter) && Number(precision) === -1
  return isOpen ? patternDigits(column.viewformatter) : undefined
}

export const formNames = ({ names = {} }: RowSource, field: string): FieldWords['choices'] | undefined =>
  Object.hasOwn(names, field) ? names[field] : undefined

const namesOf = (choices: FieldWords['choices']) =>
  JSON.stringify(choices.map(({ code, name }) => [textOf(code), name]).sort())

/** Whether these are no names of a designer's own for codes: none, or those that the data source had for designers. */
export const areOfSource = (names: readonly NamedValue[], source: RowSource, field: string): boolean =>
  !names.length ||
  namesOf(names.map(([code, name]) => ({ code: textOf(code), name: textOf(name) }))) ===
    namesOf(sourceWords(source, field).choices)

/** What a list's columns call their fields and choices, where its data source calls them otherwise. */
export function columnWords(columns: readonly GridColumn[], source: RowSource, dataSets: Row): ColumnWords {
  const plain = columnsByField(columns)
  const words: ColumnWords = {}
  for (const [field, column] of columnsOf(columns)) {
    if (!Object.hasOwn(source.items, field)) continue
    const known = sourceWords(source, field)
    const title = titleOf(column)
    const writing = writesItself(column) ? column : plain[field]
    const choices = choicesIn(writing, dataSets)
    const digits = writing && source.items[field] && digitsIn(writing, source.items[field])
    const word = {
      ...(title && title !== known.title && { title }),
      ...(namesOf(choices) !== namesOf(known.choices) && { choices }),
      ...(digits !== undefined && { digits }),
    }
    if (Object.keys(word).length) words[field] = word
  }
  return words
}

/** What people read of a field: its columns' words, else those of the forms of its records or of its data source. */
export function fieldWords(words: ColumnWords, source: RowSource, field: string): FieldWords {
  const { title, choices } = sourceWords(source, field)
  return {
    title,
    choices: formNames(source, field) ?? choices,
    ...(Object.hasOwn(words, field) ? words[field] : undefined),
  }
}
