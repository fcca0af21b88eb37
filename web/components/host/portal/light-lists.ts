import { isRefused, type OpReply } from '@common/reply'
import { parseRecord } from '@common/record-text'
import type { TableDescriptor } from '@common/design'
import { encode } from '@/lib/encoding'
import { uuid } from '@/lib/format/keys'
import { alertBox } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { turns } from '@/lib/request/turns'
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

export interface LightListRules {
  /** Lists that no grid shows are known by their own name. */
  takesLists?: boolean
  /** A caller's own `lockwhere`, which comes encoded, goes before the condition that is kept. */
  takesLocks?: boolean
}

export const lightLists =
  ({ takesLists, takesLocks }: LightListRules = {}): HostFeature<LightLists> =>
  (host) => {
    const loads = turns(true)

    function findList(name: string): Pick<TableDescriptor, 'datasource' | 'guid' | 'loading'> | undefined {
      const grid = host.gridControls.find((control) => control.name === name)
      if (grid || !takesLists) return grid
      return name.toLowerCase() in host.bodyitems ? { datasource: name } : undefined
    }

    async function load(name: string, options: Row | undefined): Promise<ListResult> {
      const list = findList(name)
      if (!list) return undefined
      const source = sourceOf(list)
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
      const turn = loads.begin(source)
      const reply = await callOperation<unknown>('sysrun_getvolistdata', {
        typeid: source,
        listkey: list.guid,
        limit: 100,
        filtermemo: '',
        ...limitValues(host, ({ DsCode }) => DsCode === known.dscode),
        ...asked,
        ...(lockwhere ? { lockwhere } : {}),
      }).finally(() => turn.isNewest() && (list.loading = '0'))
      if (!host.scope.active) return undefined
      const page = parseRecord<OpReply & { data?: Row[] | null }>(reply)
      if (isRefused(page)) {
        void alertBox(page.msg ?? '')
        return { bsuc: false, msg: page.msg ?? '' }
      }
      if (!turn.take()) return undefined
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
        const ended = load(name, options).catch((error: unknown): ListResult => {
          console.error(error)
          if (host.scope.active) tellFailure(error)
          return { bsuc: false, msg: failureText(error) }
        })
        void ended.then((result) => runCallback('加载列表数据错误:', () => onLoaded?.(result)))
      },
    }
  }
