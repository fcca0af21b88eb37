/*
 * Fetches the first rows of a list from the server and puts them into the host's `remotedata`,
 * under the name of the data source. A call resolves the name to a grid or list, merges its
 * options with those remembered in `filterpara`, and builds the query from limit values, options
 * and the condition kept in `remotefilter`. Options are remembered by the name called, conditions
 * by data source, so grids on one source share the condition but not the options.
 */
import type { TableDescriptor } from '@common/design'
import { answered, untilAnswered } from '@/lib/data-facts'
import { encode } from '@/lib/encoding'
import { uuid } from '@/lib/format/keys'
import { isTimed, tellRefusal, untimed } from '@/lib/actions/data-sets'
import { Refusal } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'
import { gridNamed, gridsOf, sourceOf } from '../bodies'
import { runCallback } from '../callbacks'
import type { HostFeature, Row } from '../host'
import { listLimitValues } from '../limit-values'
import { listLoader, listOperation } from '../list-loader'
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
    const loader = listLoader(host)

    function findList(name: string): List | undefined {
      const grid = gridNamed(host, name)
      if (grid || !takesLists) return grid
      // A new object at each call, so a list without a grid gets another `guid`, and with it
      // another `listkey`, every time.
      return name.toLowerCase() in host.bodyitems ? { datasource: name } : undefined
    }

    async function load(name: string, options: Row | undefined): Promise<ListResult> {
      const list = findList(name)
      if (!list) return undefined
      const dataSource = sourceOf(list)
      const known = host.bodyitems[dataSource]
      if (!known) {
        console.error(`表格${name}未找到指定数据源`)
        return undefined
      }
      const { where, ...asked } = keep(name, options)
      const kept = `${dataSource}_where`
      // Stored before `lockwhere` is read below, so a new condition already counts for this load.
      // With null or undefined the earlier one stays in force.
      if ((where ?? undefined) !== undefined) host.remotefilter[kept] = encode(where)
      list.guid ||= uuid()
      const lockwhere = (takesLocks && asked.lockwhere) || host.remotefilter[kept]
      // Order matters: the caller's options override the limit values, and `lockwhere` comes last
      // to override one among the options. A limit of 0 is kept; only a missing one becomes 100.
      const query = {
        typeid: dataSource,
        listkey: list.guid,
        filtermemo: '',
        ...listLimitValues(host, dataSource),
        ...asked,
        limit: asked.limit ?? 100,
        ...(isOnly && where ? { where } : {}),
        ...(lockwhere ? { lockwhere } : {}),
      }
      const request = { dataSource, control: list, isTimed: isTimed(asked) }
      if (isOnly && !isTimed(asked)) list.loading = '1'
      try {
        const page = await loader.load({ ...request, operation: listOperation, query })
        // Without a page the rows that are there stay, and the caller gets no result.
        if (!page) return undefined
        host.remotedata[dataSource] = answered(page.data ?? [], page.totalCount)
        if (isOnly)
          for (const grid of gridsOf(host, dataSource)) grid.listcount = Number(page.totalCount ?? 0)
        return { bsuc: true }
      } catch (error) {
        console.error(error)
        // Old rows stay after a failure unless the loader says that they must go.
        if (loader.dropsOther(dataSource)) host.remotedata[dataSource] = untilAnswered([])
        const msg = loader.tellFault(request, error, (text) => {
          if (error instanceof Refusal) tellRefusal(host, text)
          else tellFailure(error)
        })
        return { bsuc: false, msg }
      }
    }

    /** The options are remembered for the next call without any. */
    function keep(name: string, options?: Row): Row {
      const asked = options ?? (untimed(host.filterpara[name]) as Row | undefined) ?? {}
      host.filterpara[name] = asked
      // Changes the caller's own object, which is also the one remembered: `{ start: 40, limit: 20
      // }` becomes start 0, limit 20, binit 0, bsearch 1.
      return Object.assign(asked, { start: 0, binit: asked.binit ?? 0, bsearch: asked.bsearch ?? 1 })
    }

    return {
      loadListData1(name, options, onLoaded) {
        void load(name, options).then((result) => runCallback('加载列表数据错误:', () => onLoaded?.(result)))
      },
    }
  }
