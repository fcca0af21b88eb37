import type { ProcessHeader } from '@common/etl/process'
import { isRefused, type OpReply } from '@common/reply'
import { asMarkup } from '@/kit/escape'
import type { HostFeature } from '@/components/host/host'
import { withBusy } from '@/lib/busy'
import { confirmRisk, toast } from '@/lib/messages'
import { accepted, callOperation } from '@/lib/request/operation'
import type { StoredProcess } from '../process/page'

/** Code, name and description of a process. */
export interface HeaderDialog {
  propVisible: boolean
  /** Stores what was typed; the process takes it over when the server has it. */
  saveProccess(header: ProcessHeader): Promise<void>
}

export const headerDialog: HostFeature<HeaderDialog, StoredProcess> = (page) => {
  /** Another process may have the code that was typed. */
  async function mayTake(code: string): Promise<boolean> {
    if (code === page.storedCode) return true
    const ask = () => callOperation<OpReply<{ cproname?: string } | null>>('sysrun_getpro', { code })
    const reply = await withBusy('数据加载中...', ask, 300)
    if (!reply) return false
    if (isRefused(reply) || !reply.result) return true
    const name = asMarkup(reply.result.cproname ?? '')
    return confirmRisk(`编号已被流程“${name}”使用，继续保存会覆盖其名称和说明，确认覆盖吗？`)
  }

  return {
    propVisible: false,
    async saveProccess(header) {
      const missing = !header.code ? '编号不能为空' : !header.name ? '名称不能为空' : ''
      if (missing) return toast.failure(missing)
      if (!(await mayTake(header.code))) return
      const reply = await withBusy('数据保存中...', async () =>
        accepted(await callOperation<OpReply & { result1?: unknown }>('sysrun_savepro', { ...header })),
      )
      if (!reply) return
      // Nothing could be loaded, as when the address names a process that was still to be made.
      const isEmpty = page.flow.isLocked
      page.takeHeader(header, reply)
      toast.done('保存成功')
      page.propVisible = false
      if (isEmpty) await page.loadFlowdata(header.code)
    },
  }
}
