import { watch } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { untimed } from '@/lib/actions/data-sets'
import { say } from '@common/sentence'
import { answeredAt } from '@/lib/data-facts'
import { formatDate } from '@/lib/format/dates'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'
import { drawnSources, sourceOf } from './bodies'
import { dataSetOn } from './data-set-at'
import type { Host } from './host'
import { loaderOf } from './load/data-sets'

/**
 * Loads a data set that did not come. Its name is the one in the host's `faults`. Queries are asked what they were asked
 * last, and lists for the first page, with the filters that are set.
 */
export function reloadDataSet(host: Host, name: string): void {
  const query = host.dsconfig.find(({ DsCode }) => DsCode === name)
  const load = query && loaderOf(query)
  if (load) return void host[load](name, untimed(host.filterpara[name]))
  const control = [...host.gridControls, ...host.cardControls].find((one) => sourceOf(one) === name)
  host.loadListData(control?.name ?? name)
}

/**
 * For whoever shows a data set, by the name that its control gives: loads it again where it did not come. Nothing as long
 * as it may still come.
 */
export function reloadOf(hosts: readonly (Host | null)[], source: unknown): (() => void) | undefined {
  const names = [textOf(source), textOf(source).toLowerCase()]
  const failed = hosts.flatMap((host) => {
    const { faults = [], sourceOf: nameOf } = host?.dataRules ?? {}
    const codes = [...faults].filter((code) => names.includes(nameOf?.(code) ?? code))
    return host ? codes.map((code) => ({ host, code })) : []
  })
  return failed.length ? () => failed.forEach(({ host, code }) => reloadDataSet(host, code)) : undefined
}

/** From when the data are that a failed load has left where they are drawn. */
export function ageNote(hosts: readonly (Host | null)[], source: unknown): string {
  if (!reloadOf(hosts, source)) return ''
  const since = hosts.map((host) => host && answeredAt(dataSetOn(host, source, false))).find(Boolean)
  return since ? getLang(say`未更新：${formatDate(since, 'MM-DD HH:mm') ?? ''}`) : ''
}

/** The loads of what a control draws, but for those of timers. */
function loadsOf(hosts: readonly (Host | null)[], control: ControlDescriptor) {
  const sources = drawnSources(control)
  return hosts.flatMap((host) => {
    const { underWay = [], sourceOf: nameOf } = host?.dataRules ?? {}
    return [...underWay].filter(({ name }) => sources.includes((nameOf?.(name) ?? name).toLowerCase()))
  })
}

/** Whether a control draws other rows than its user has asked for. */
export const awaitsAnswer = (...drawn: Parameters<typeof loadsOf>): boolean =>
  loadsOf(...drawn).some(({ isAwaited }) => isAwaited)

/** Ends when it draws what was asked for, or when that has failed. */
export async function answerOf(...drawn: Parameters<typeof loadsOf>): Promise<void> {
  const isAwaited = () => awaitsAnswer(...drawn)
  if (isAwaited()) await new Promise<unknown>((done) => watch(isAwaited, done, { once: true }))
}

/** Whether its rows are on their way, be they the same ones. Scripts that bring their own rows say so by `loading`. */
export const isBeingLoaded = (...drawn: Parameters<typeof loadsOf>): boolean =>
  loadsOf(...drawn).length > 0 || drawn[1].loading === '1'
