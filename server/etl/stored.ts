import type { EtlMeta, ProcessParameter } from '../../common/etl/process'
import { refuse } from '../core/refusal'

/** What the server reads of a record that a designer's page has stored: texts, and lists of further records. */
interface Shape {
  texts: string
  lists?: Record<string, Shape>
}

const nodeShape: Shape = {
  texts: `id name prop label desc alias conncode tablename where sql prodname maintable linktype deflink filtertype
    deffilter uniontype`,
  lists: {
    fields: { texts: 'sortno orifieldname fieldname dbtype digital bgroup sumtype' },
    sortfields: { texts: 'sortno fieldname sorttype' },
    filterlist: { texts: 'left fieldname compare value right linkkey' },
    linklist: {
      texts: 'tablename linktype',
      lists: { linkfield: { texts: 'leftfield rightfield' } },
    },
  },
}

const parameterShape: Shape = { texts: 'paracode paraname defvalue' }

/** Longer SQL is taken apart for longer than others should wait. */
const longestText = 100_000

/** The settings of a node, which may have been stored as anything. */
export const storedMeta = (meta: unknown) => read(meta, nodeShape) as unknown as EtlMeta

export const storedParameter = (parameter: unknown) =>
  read(parameter, parameterShape) as unknown as ProcessParameter

function read(stored: unknown, { texts, lists = {} }: Shape): Record<string, unknown> {
  const record = stored as Record<string, unknown>
  return Object.fromEntries([
    ...texts.split(/\s+/).map((key) => [key, textIn(record, key)]),
    ...Object.entries(lists).map(([key, shape]) => [
      key,
      listIn(record, key).map((entry) => read(entry, shape)),
    ]),
  ])
}

function textIn(record: Record<string, unknown>, key: string): string {
  const value = record[key] ?? ''
  if (typeof value === 'object') refuse(`设置[${key}]的格式无效`)
  return String(value).length > longestText ? refuse(`设置[${key}]太长`) : String(value)
}

function listIn(record: Record<string, unknown>, key: string): object[] {
  const list = record[key] ?? []
  const isList = Array.isArray(list) && list.every((entry) => typeof entry === 'object' && entry !== null)
  return isList ? (list as object[]) : refuse(`设置[${key}]的格式无效`)
}
