import type { EtlMeta, ProcessParameter } from '../../common/etl/process'
import { say } from '../../common/sentence'
import { refuse } from '../core/refusal'

/** What the server reads of a record that a designer's page has stored: texts, further records, and lists of them. */
interface Shape {
  texts: string
  /** Lists of texts. */
  choices?: string
  records?: Record<string, Shape>
  lists?: Record<string, Shape>
}

const washRule: Shape = {
  texts: `name des fieldname fieldname1 newfieldname trueval falseval splitchar splitchar1 paddingstr paddingway
    locklen maxlen replacestr replaceway newstr leftstr rightstr delnum delway startnum dimlen autodimchar dimchar`,
  choices: 'paddingfields',
  lists: {
    newcols: { texts: 'sortno fieldname linkchar' },
    cols: { texts: 'fieldname newvalue formatstr' },
  },
}

const nodeShape: Shape = {
  texts: `id name prop label desc alias conncode tablename where sql prodname addtype maintable linktype deflink
    filtertype deffilter uniontype`,
  lists: {
    fields: { texts: 'sortno orifieldname fieldname tofieldname dbtype digital bkey bgroup sumtype' },
    sortfields: { texts: 'sortno fieldname sorttype' },
    filterlist: { texts: 'left fieldname compare value right linkkey' },
    linklist: {
      texts: 'tablename linktype',
      lists: { linkfield: { texts: 'leftfield rightfield' } },
    },
    washitems: { texts: 'rulename', records: { data: washRule } },
  },
}

const parameterShape: Shape = { texts: 'paracode paraname defvalue' }

/** Longer SQL is taken apart for longer than others should wait. */
const longestText = 100_000

/** The settings of a node, which may have been stored as anything. */
export const storedMeta = (meta: unknown) => read(meta, nodeShape) as unknown as EtlMeta

export const storedParameter = (parameter: unknown) =>
  read(parameter, parameterShape) as unknown as ProcessParameter

/** What can be said of a node whose settings can't be read. */
export function unreadableMeta(meta: unknown): EtlMeta {
  const { id, name, label, desc, alias } = meta as Record<string, unknown>
  const texts = Object.entries({ id, name, label, desc, alias }).map(([key, value]) => [
    key,
    typeof value === 'string' ? value.slice(0, 100) : '',
  ])
  return storedMeta(Object.fromEntries(texts))
}

function read(
  stored: unknown,
  { texts, choices = '', records = {}, lists = {} }: Shape,
): Record<string, unknown> {
  const record = stored as Record<string, unknown>
  return Object.fromEntries([
    ...wordsOf(texts).map((key) => [key, textIn(record, key)]),
    ...wordsOf(choices).map((key) => [key, choicesIn(record, key)]),
    ...Object.entries(records).map(([key, shape]) => [key, read(recordIn(record, key), shape)]),
    ...Object.entries(lists).map(([key, shape]) => [
      key,
      listIn(record, key).map((entry) => read(entry, shape)),
    ]),
  ])
}

const wordsOf = (text: string) => text.split(/\s+/).filter(Boolean)

const choicesIn = (record: Record<string, unknown>, key: string): string[] =>
  (Array.isArray(record[key]) ? record[key] : []).map(String)

function recordIn(record: Record<string, unknown>, key: string): object {
  const value = record[key] ?? {}
  return typeof value === 'object' && !Array.isArray(value) ? value : refuse(say`设置[${key}]的格式无效`)
}

function textIn(record: Record<string, unknown>, key: string): string {
  const value = record[key] ?? ''
  if (typeof value === 'object') refuse(say`设置[${key}]的格式无效`)
  return String(value).length > longestText ? refuse(say`设置[${key}]太长`) : String(value)
}

function listIn(record: Record<string, unknown>, key: string): object[] {
  const list = record[key] ?? []
  const isList = Array.isArray(list) && list.every((entry) => typeof entry === 'object' && entry !== null)
  return isList ? (list as object[]) : refuse(say`设置[${key}]的格式无效`)
}
