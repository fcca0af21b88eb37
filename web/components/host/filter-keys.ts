import { splitFilterKey } from '@common/filter-key'
import type { Host } from './host'
import { listName } from './record-names'

/** The data sets that filters on a host are for: its own and those of the host around it. */
export const dataSetCodes = ({ dsconfig, form }: Pick<Host, 'dsconfig' | 'form'>): Set<string> =>
  new Set([...dsconfig, ...form.dsconfig].map(({ DsCode }) => DsCode))

/**
 * Whether a filter's key names a list, by its data set or by itself. Other lists are for other filters, also where their
 * names end alike.
 */
export function isFilterOf(
  host: Pick<Host, 'dsconfig' | 'form' | 'bodyitems'>,
  key: string,
  dataSource: string,
): boolean {
  const lower = (names: Iterable<string>) => Array.from(names, (name) => name.toLowerCase())
  const codeOf = (source: string) => host.bodyitems[source]?.dscode ?? ''
  const sources = Object.keys(host.bodyitems)
  const codes = [...dataSetCodes(host), ...sources.map(codeOf)]
  const meant =
    splitFilterKey(key.toLowerCase(), lower(codes)) ??
    splitFilterKey(key.toLowerCase(), lower(sources.map(listName)))
  return meant !== undefined && lower([listName(dataSource), codeOf(dataSource)]).includes(meant.code)
}
