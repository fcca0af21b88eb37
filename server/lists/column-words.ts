import { say } from '../../common/sentence'
import type { ColumnWord, ColumnWords } from '../../common/wire/column-words'
import type { ModelField } from '../company/model'
import type { Source } from '../company/source'
import { record, refuse, type Field } from '../core/operation'

export const columnWords: Field<ColumnWords> = async (value, name) => {
  const words = await record(value, name)
  return Object.values(words).every(isWord)
    ? (words as ColumnWords)
    : refuse(say`参数 ${name} 不是有效的列名称`)
}

/** Numbers have no more. */
const mostDigits = 15

function isWord(entry: unknown): entry is ColumnWord {
  const { title, choices, digits } = (entry ?? {}) as Record<string, unknown>
  return (
    isTextOrNothing(title) &&
    (choices === undefined || (Array.isArray(choices) && choices.every(isChoice))) &&
    (digits === undefined ||
      (Number.isInteger(digits) && Number(digits) >= 0 && Number(digits) <= mostDigits))
  )
}

const isTextOrNothing = (value: unknown) => value === undefined || typeof value === 'string'

function isChoice(entry: unknown): boolean {
  const { code, name } = (entry ?? {}) as Record<string, unknown>
  return typeof code === 'string' && typeof name === 'string'
}

/** The rows as their list names them. Nothing else of a field is the caller's to say. */
export function withWords(source: Source, words: ColumnWords): Source {
  if (!Object.keys(words).length) return source
  const fields = [...source.fields].map(([name, field]) => {
    const word = Object.hasOwn(words, name) ? words[name] : undefined
    return [name, word ? renamed(field, word) : field] as const
  })
  return { ...source, fields: new Map(fields) }
}

/** What a plain filter on the field means follows from its model: other names don't change that. */
function renamed(
  field: ModelField,
  { title = field.title, choices = field.choices, digits }: ColumnWord,
): ModelField {
  return {
    ...field,
    title,
    choices: choices?.length ? choices : undefined,
    isCoded: field.choices !== undefined,
    shownDigits: digits,
  }
}
