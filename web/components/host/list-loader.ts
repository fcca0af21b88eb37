import type { Params } from '@common/operations'
import { parseRecord } from '@common/record-text'
import { isRefused, type OpReply } from '@common/reply'
import { timedCall } from '@/lib/actions/data-sets'
import { failureText, TransportError } from '@/lib/request/failure'
import { latestByName } from '@/lib/request/latest-by-name'
import { accepted, callOperation, Refusal } from '@/lib/request/operation'
import { asLoad } from '@/lib/request/tracking'
import { getSaid } from '@/lib/translation'
import type { Host, Row } from './host'
import { narrowingText } from './list-query'

/** A page of rows. */
export interface ListPage {
  data?: Row[] | null
  totalCount?: unknown
  /** Sums over all rows of a list. */
  summary?: Row
  /** Some texts are sentences that the server has written: it tells their pieces. */
  said?: unknown
}

/** How one kind of list is asked for its rows. */
export interface ListOperation {
  name: 'sysrun_getvolistdata' | 'sysrun_getreferdata'
  /** Throws the server's refusal. */
  read(reply: unknown): ListPage
}

export interface ListRequest {
  operation: ListOperation
  query: Params
  /** The name of its rows. */
  dataSource: string
  /** What shows the rows, and until then that it waits for them. */
  control: { loading?: string }
  /** A timer asks, and will ask again. */
  isTimed: boolean
  /** Whether another page will be asked for in place of this one, which is shown to nobody. */
  isPassedOver?(page: ListPage): boolean
}

export interface ListLoader {
  /** The rows, or nothing when a newer load has taken its place or the host has gone. Throws what went wrong. */
  load(request: ListRequest): Promise<ListPage | undefined>
  /** Tells why there are no rows, and gives the reason. Of what a timer loads the user reads one fault. */
  tellFault(request: Pick<ListRequest, 'dataSource' | 'isTimed'>, error: unknown, tell: TellFault): string
  /** Whether rows may still come that no timer has asked for. */
  isOpen(dataSource: string): boolean
  /** After a failed load: whether the rows that are here answer another question. */
  dropsOther(dataSource: string): boolean
  /** Drops the answers that are still out. */
  cancel(dataSource: string): void
}

export type TellFault = (text: string, error: unknown) => unknown

export const listOperation: ListOperation = {
  name: 'sysrun_getvolistdata',
  read(reply) {
    const page = parseRecord<ListPage & OpReply & { success?: OpReply['bsuc'] }>(reply)
    if (isRefused(page) || isRefused({ bsuc: page.success })) throw new Refusal(page)
    return { ...page, summary: page.summary ?? {} }
  },
}

export const referOperation: ListOperation = {
  name: 'sysrun_getreferdata',
  read: (reply) => parseRecord<ListPage>(accepted(reply as OpReply).result),
}

/** The way of every list to its rows, wherever they are shown. */
export function listLoader(host: Host): ListLoader {
  const { showsFaults } = host.dataRules
  const loads = latestByName(host.dataRules)
  /** The request that each control shows its waiting state for: none of a timer's. Several may show the same list. */
  const awaited = new WeakMap<object, Promise<unknown>>()

  return {
    async load({ operation, query, dataSource, control, isTimed, isPassedOver }) {
      const asked = { question: narrowingText(query), page: textOfPage(query), isTimed }
      const run = loads.start(dataSource, asked)
      // Answers that arrive after the host has gone are nobody's concern.
      const isStale = () => run.isStale() || !host.scope.active
      const timed = timedCall({ sys_auto: isTimed ? '1' : '' })
      const request = asLoad(() => callOperation(operation.name, query, ...timed))
      if (!isTimed) awaited.set(control, request)
      const newest = awaited.get(control)
      try {
        const reply = await request
        if (isStale()) return undefined
        const page = operation.read(reply)
        // An empty list would tell the user that there is nothing.
        if (!isPage(page)) throw new TransportError('garbled')
        if (!isPassedOver?.(page)) run.take()
        if (page.said) translateSentences(page.data ?? [])
        return page
      } catch (error) {
        if (isStale()) return undefined
        throw error
      } finally {
        run.end()
        if (awaited.get(control) === newest) control.loading = '0'
      }
    },

    tellFault({ dataSource, isTimed }, error, tell) {
      const text = failureText(error)
      if (!host.scope.active) return text
      // Whose session has ended is asked to sign in again; a screen says itself that it has no server.
      const isTold =
        (error instanceof Refusal && error.reply.nosession) ||
        (showsFaults && error instanceof TransportError)
      loads.tellFault(dataSource, isTimed, () => isTold || tell(text, error))
      return text
    },

    isOpen: loads.isOpen,
    dropsOther: loads.dropsOther,
    cancel(dataSource) {
      const run = loads.start(dataSource)
      run.take()
      run.end()
    },
  }
}

/** Which rows of all that are found come, and in which order. */
export const textOfPage = ({ start, limit, sort }: Params) => JSON.stringify([start, limit, sort])

/** Each reader gets them in their language, and everything else as it is stored. */
function translateSentences(rows: Row[]): void {
  for (const row of rows)
    for (const [name, value] of Object.entries(row)) if (typeof value === 'string') row[name] = getSaid(value)
}

function isPage(page: ListPage | undefined): page is ListPage {
  return Array.isArray(page?.data) || page?.data === null || page?.totalCount !== undefined
}
