import type { OpReply } from '@common/reply'
import type { HostFeature } from '@/components/host/host'
import { callOperation, resultRows } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'

/** The databases that nodes can read from and write to. */
export interface Connections {
  connInfo: { cdscode: string; cdsname: string; breadonly?: unknown }[]
  getConnInfo(): Promise<void>
}

export const connections: HostFeature<Connections> = (page) => ({
  connInfo: [],
  async getConnInfo() {
    try {
      page.connInfo = resultRows(await callOperation<OpReply<Connections['connInfo']>>('sysrun_conninfo'))
    } catch (error) {
      tellFailure(error, 'failure')
    }
  },
})
