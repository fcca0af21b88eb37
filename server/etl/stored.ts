import { isBlank } from '../../common/blank'
import type { EtlMeta, ProcessParameter } from '../../common/etl/process'
import { say, type Words } from '../../common/sentence'
import { isRecord, refuse } from '../core/operation'

/** What the server reads of what a designer's page has stored: a text, a list of one kind of thing, or a record. */
type Shape = '' | readonly [Shape] | { readonly [key: string]: Shape }

const texts = (keys: string): Record<string, ''> =>
  Object.fromEntries(keys.split(/\s+/).map((key) => [key, '']))

const washRule: Shape = {
  ...texts(`name des fieldname fieldname1 newfieldname trueval falseval splitchar splitchar1 paddingstr paddingway
    locklen maxlen replacestr replaceway newstr leftstr rightstr delnum delway startnum dimlen autodimchar dimchar`),
  paddingfields: [''],
  newcols: [texts('sortno fieldname linkchar')],
  cols: [texts('fieldname newvalue formatstr')],
}

const nodeMeta: Shape = {
  ...texts(`id name prop label desc alias conncode tablename where sql addtype maintable linktype deflink filtertype
    deffilter uniontype`),
  fields: [texts('sortno orifieldname fieldname tofieldname dbtype digital bkey bgroup sumtype')],
  sortfields: [texts('sortno fieldname sorttype')],
  filterlist: [texts('left fieldname compare value right linkkey')],
  linklist: [{ ...texts('tablename linktype'), linkfield: [texts('leftfield rightfield')] }],
  washitems: [{ rulename: '', data: washRule }],
}

/** Longer SQL is taken apart for longer than others should wait. */
const longestText = 100_000

type Tell = (fault: Words) => void

/** The settings of a node, which may have been stored as anything. What can't be read is left out, once it has been told. */
export const storedMeta = (meta: unknown, tell: Tell = refuse) =>
  read(meta, nodeMeta, 'meta', tell) as unknown as EtlMeta

export const storedParameter = (parameter: unknown) =>
  read(parameter, texts('paracode paraname defvalue'), 'paralist', refuse) as unknown as ProcessParameter

const isList = (shape: Shape): shape is readonly [Shape] => Array.isArray(shape)
const missing = (shape: Shape) => (shape === '' ? '' : isList(shape) ? [] : {})

function read(stored: unknown, shape: Shape, name: string, tell: Tell): unknown {
  if (shape === '') {
    if (typeof stored !== 'object' && String(stored).length <= longestText) return String(stored)
  } else if (isList(shape)) {
    if (Array.isArray(stored)) return stored.map((each) => read(each, shape[0], name, tell))
  } else if (isRecord(stored)) {
    const valueOf = (key: string, part: Shape) => (isBlank(stored[key]) ? missing(part) : stored[key])
    const entries = Object.entries(shape)
    return Object.fromEntries(entries.map(([key, part]) => [key, read(valueOf(key, part), part, key, tell)]))
  }
  tell(shape === '' && typeof stored === 'string' ? say`设置[${name}]太长` : say`设置[${name}]的格式无效`)
  return read(missing(shape), shape, name, tell)
}
