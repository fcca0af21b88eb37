import { isRefused, type OpReply } from '@common/reply'
import { parseRecord } from '@common/record-text'
import type { TableDescriptor } from '@common/design'
import { encode } from '@/lib/encoding'
import { uuid } from '@/lib/format/keys'
import { isTimed, tellRefusal, timedCall } from '@/lib/actions/data-sets'
import { failureText, TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { latestByName } from '@/lib/request/latest-by-name'
import { tellFailure } from '@/lib/tell-failure'
import { sourceOf } from '../bodies'
import { runCallback } from '../callbacks'
import type { HostFeature, Row } from '../host'
import { limitValues } from '../limit-values'
import type { ListResult } from '../lists'

export interface LightLists {
  /** Brings the first rows of a grid's list into `remotedata`. Calls back exactly once, in every ending. */
  loadListData1(name: string, options?: Row, onLoaded?: (result?: ListResult) => void): void
}

type List = Pick<TableDescriptor, 'datasource' | 'guid' | 'loading'>

export interface LightListRules {
  /** Lists that no grid shows are known by their own name. */
  takesLists?: boolean
  /** A caller's own `lockwhere`, which comes encoded, goes before the condition that is kept. */
  takesLocks?: boolean
  /** The host has no other loads: grids show this one, and its condition also travels as it was written. */
  isOnly?: boolean
}

export const lightLists =
  ({ takesLists, takesLocks, isOnly }: LightListRules = {}): HostFeature<LightLists> =>
  (host) => {
    const { faults } = host.dataRules
    const loads = latestByName(true, faults)
    /** By grid: the request that it shows its waiting state for. Grids may show the same list. */
    const awaited = new Map<string, Promise<unknown>>()

    function findList(name: string): List | undefined {
      const grid = host.gridControls.find((control) => control.name === name)
      if (grid || !takesLists) return grid
      return name.toLowerCase() in host.bodyitems ? { datasource: name } : undefined
    }

    async function load(name: string, options: Row | undefined): Promise<ListResult> {
      const list = findList(name)
      if (!list) return undefined
      const source = sourceOf(list)
      try {
        return await loadSource(name, list, source, options)
      } catch (error) {
        console.error(error)
        const isQuiet = faults && error instanceof TransportError
        tell(name, source, () => isQuiet || tellFailure(error))
        return { bsuc: false, msg: failureText(error) }
      }
    }

    /** A timer's faults are told once, until the list has loaded again. */
    function tell(name: string, source: string, tellUser: () => unknown): void {
      if (host.scope.active) loads.tellFault(source, isTimed(host.filterpara[name]), tellUser)
    }

    async function loadSource(
      name: string,
      list: List,
      source: string,
      options: Row | undefined,
    ): Promise<ListResult> {
      const known = host.bodyitems[source]
      if (!known) {
        console.error(`表格${name}未找到指定数据源`)
        return undefined
      }
      const { where, ...asked } = keep(name, options)
      const kept = `${source}_where`
      if (where) host.remotefilter[kept] = encode(where)
      list.guid ||= uuid()
      const lockwhere = (takesLocks && asked.lockwhere) || host.remotefilter[kept]
      const run = loads.start(source)
      if (isOnly) list.loading = '1'
      const query = {
        typeid: source,
        listkey: list.guid,
        filtermemo: '',
        ...limitValues(host, ({ DsCode }) => DsCode === known.dscode),
        ...asked,
        limit: asked.limit ?? 100,
        ...(isOnly && where ? { where } : {}),
        ...(lockwhere ? { lockwhere } : {}),
      }
      const request = callOperation<unknown>('sysrun_getvolistdata', query, ...timedCall(asked))
      awaited.set(name, request)
      const reply = await request.finally(() => {
        if (awaited.get(name) === request) list.loading = '0'
      })
      if (!host.scope.active) return undefined
      const page = parseRecord<OpReply & { data?: Row[] | null }>(reply)
      if (isRefused(page)) {
        // Whose session has ended is asked to sign in again.
        if (!page.nosession) tell(name, source, () => tellRefusal(host, asked, page.msg ?? ''))
        return { bsuc: false, msg: page.msg ?? '' }
      }
      if (!run.take()) return undefined
      host.remotedata[source] = page.data ?? []
      return { bsuc: true }
    }

    /** The options are remembered for the next call without any. */
    function keep(name: string, options?: Row): Row {
      const asked = options ?? (host.filterpara[name] as Row | undefined) ?? {}
      host.filterpara[name] = asked
      return Object.assign(asked, { start: 0, binit: asked.binit ?? 0, bsearch: asked.bsearch ?? 1 })
    }

    return {
      loadListData1(name, options, onLoaded) {
        void load(name, options).then((result) => runCallback('加载列表数据错误:', () => onLoaded?.(result)))
      },
    }
  }
