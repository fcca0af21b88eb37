import type { EtlMeta, ProcessParameter } from '../../common/etl/process'
import { say, type Words } from '../../common/sentence'
import { isRecord, isRecordList, refuse } from '../core/operation'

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

type Tell = (fault: Words) => void

/** The settings of a node, which may have been stored as anything. What can't be read is left out, once it has been told. */
export const storedMeta = (meta: unknown, tell: Tell = refuse) =>
  read(meta, nodeShape, tell) as unknown as EtlMeta

export const storedParameter = (parameter: unknown) =>
  read(parameter, parameterShape, refuse) as unknown as ProcessParameter

function read(
  stored: unknown,
  { texts, choices = '', records = {}, lists = {} }: Shape,
  tell: Tell,
): Record<string, unknown> {
  const record = stored as Record<string, unknown>
  function valueOf<Value>(key: string, missing: Value, isRight: (value: unknown) => boolean): Value {
    const value = record[key] ?? missing
    if (isRight(value)) return value as Value
    tell(typeof value === 'string' ? say`设置[${key}]太长` : say`设置[${key}]的格式无效`)
    return missing
  }
  return Object.fromEntries([
    ...wordsOf(texts).map((key) => [key, String(valueOf(key, '', isText))]),
    ...wordsOf(choices).map((key) => [key, (Array.isArray(record[key]) ? record[key] : []).map(String)]),
    ...Object.entries(records).map(([key, shape]) => [key, read(valueOf(key, {}, isRecord), shape, tell)]),
    ...Object.entries(lists).map(([key, shape]) => [
      key,
      valueOf<unknown[]>(key, [], isRecordList).map((entry) => read(entry, shape, tell)),
    ]),
  ])
}

const wordsOf = (text: string) => text.split(/\s+/).filter(Boolean)
const isText = (value: unknown) => typeof value !== 'object' && String(value).length <= longestText
