/*
 * Loads the databases' connections through the operation `sysrun_conninfo` into the page's own
 * `connInfo`, which is empty until then; when the call fails the user is told and the list stays
 * as it was.
 */
import type { Connection } from '@common/wire/etl'
import type { HostFeature } from '@/components/host/host'
import { callOperation, resultRows } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'

/** The databases that nodes can read from and write to. */
export interface Connections {
  connInfo: Connection[]
  getConnInfo(): Promise<void>
}

export const connections: HostFeature<Connections> = (page) => ({
  connInfo: [],
  async getConnInfo() {
    try {
      page.connInfo = resultRows(await callOperation('sysrun_conninfo'))
    } catch (error) {
      tellFailure(error, 'failure')
    }
  },
})
