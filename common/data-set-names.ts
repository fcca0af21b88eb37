import { isOn } from './design'
import { splitFilterKey } from './filter-key'
import { apart, listName } from './source-names'
import type { DataSetDefinition, DataSetType } from './wire/data-set'

/** A data set of a design gets another code. */
export interface Renaming {
  ctype: DataSetType
  from: string
  to: string
  /** The codes of all data sets of the design, `from` among them. */
  codes: readonly string[]
  /** The names by which controls know other data sets, and the tables of lines. */
  others: readonly string[]
}

/** Controls know models and lists by names of their own. Of a list, only its filters hold the code. */
export const isKnownByCode = ({ ctype }: Pick<DataSetDefinition, 'ctype'>): boolean =>
  ctype !== 'datamodel' && ctype !== 'datalist'

/** What it means to a design that one of its data sets gets another code. */
export function renamingOf(
  { id, ctype, cdscode: from }: DataSetDefinition,
  to: string,
  definitions: readonly DataSetDefinition[],
  bodies: readonly string[],
): Renaming {
  const others = definitions.filter((other) => other.id !== id)
  const names = others.flatMap((other) =>
    isKnownByCode(other) ? [other.cdscode] : other.ctype === 'datalist' ? [other.clistcode ?? ''] : [],
  )
  return {
    ctype,
    from,
    to,
    codes: [from, ...others.map(({ cdscode }) => cdscode)],
    others: [...bodies, ...names],
  }
}

/** The settings that name a data set, wherever in a control they stand. */
const sourceSettings = ['datasource', 'resdatasource']

/** A filter goes by a field and the code of its list. */
export function renamedFilter(key: string, { ctype, from, to, codes }: Renaming): string {
  if (ctype !== 'datalist') return key
  const found = splitFilterKey(key, codes)
  return found?.code === from ? `${found.field}_${to}` : key
}

function renamedSource(source: string, renaming: Renaming): string {
  const { from, to, others } = renaming
  const isSame = (one: string, other: string) => one.toLowerCase() === other.toLowerCase()
  const isTaken = (code: string) => others.some((name) => isSame(name, code))
  if (!isKnownByCode(renaming) || !isSame(listName(source), from)) return source
  if (source.startsWith(apart)) return apart + to
  if (isTaken(from)) return source
  return isTaken(to) ? apart + to : to
}

/** Has a design, or a part of one, name the data set by its new code. Tells whether it did by the former one. */
export function renameDataSet(part: unknown, renaming: Renaming): boolean {
  if (typeof part !== 'object' || part === null) return false
  let isChanged = false
  const settings = part as Record<string, unknown>
  const isFilter = isOn(settings.isfilter)
  for (const [name, value] of Object.entries(settings)) {
    if (typeof value !== 'string') {
      isChanged = renameDataSet(value, renaming) || isChanged
      continue
    }
    // Menus of pictures are defined elsewhere.
    const isSource = sourceSettings.includes(name) && settings.type !== 'imgmenu'
    const next = isSource
      ? renamedSource(value, renaming)
      : isFilter && name === 'field'
        ? renamedFilter(value, renaming)
        : value
    if (next === value) continue
    settings[name] = next
    isChanged = true
  }
  return isChanged
}

/**
 * Whether a script, a query or a template seems to use a name: only its author can tell. Texts of one word are values of
 * settings.
 */
export function mentions(text: string, name: string): boolean {
  if (!/[\s(){}=;,?&.]/.test(text)) return false
  const escaped = name.replace(/[.*+?^${}()|[\]\\]/g, String.raw`\$&`)
  // Names of lists may end like a filter's.
  const before = '[\'"`.{[@:?&]|[{,]\\s*|filterdata\\W{1,2}[\\p{L}\\p{N}_]+_|script_'
  return new RegExp(`(?:${before})${escaped}(?![\\p{L}\\p{N}_])`, 'u').test(text)
}

/** Whether a text in some settings seems to use a name; `others` have settings of their own. */
export function isNamedIn(settings: unknown, name: string, others: readonly unknown[] = []): boolean {
  if (typeof settings === 'string') return mentions(settings, name)
  if (typeof settings !== 'object' || settings === null || others.includes(settings)) return false
  return Object.values(settings).some((value) => isNamedIn(value, name, others))
}
