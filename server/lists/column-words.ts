import type { ColumnWord, ColumnWords } from '../../common/wire/column-words'
import type { Source } from '../company/source'
import { parseSent, refuse, type Field } from '../core/operation'

export const columnWords: Field<ColumnWords> = async (value, name) => {
  const parsed = value ? await parseSent(value) : {}
  const isRecord = typeof parsed === 'object' && parsed !== null
  return isRecord && Object.values(parsed).every(isWord)
    ? (parsed as ColumnWords)
    : refuse(`参数 ${name} 不是有效的列名称`)
}

function isWord(entry: unknown): entry is ColumnWord {
  const { title, choices } = (entry ?? {}) as Record<string, unknown>
  return (
    isTextOrNothing(title) && (choices === undefined || (Array.isArray(choices) && choices.every(isChoice)))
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
    const { title = field.title, choices = field.choices } = (Object.hasOwn(words, name) && words[name]) || {}
    return [name, { ...field, title, ...(choices && { choices }) }] as const
  })
  return { ...source, fields: new Map(fields) }
}
