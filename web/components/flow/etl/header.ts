import { watch } from 'vue'
import type { ProcessHeader } from '@common/etl/process'
import { isRefused } from '@common/reply'
import { stampedSaves, type Stored } from '@/components/designer/core/stamped-saves'
import type { HostFeature } from '@/components/host/host'
import { withBusy } from '@/lib/busy'
import { confirmRisk, toast } from '@/lib/messages'
import { callOperation, Refusal } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'
import { getLang } from '@/lib/translation'
import type { StoredProcess } from '../process/page'

/** Code, name and description of a process. */
export interface HeaderDialog {
  propVisible: boolean
  /** Stores what was typed; the process takes it over when the server has it. */
  saveProccess(header: ProcessHeader): Promise<void>
}

export const headerDialog: HostFeature<HeaderDialog, StoredProcess> = (page) => {
  /** Whose header `saves` is about: an attempt without an answer may have arrived. */
  let attempted = ''

  const textOf = ({ code, name, memo }: ProcessHeader) => JSON.stringify({ code, name, memo })
  const saves = stampedSaves({
    write: (header, stamp) =>
      callOperation('sysrun_savepro', { ...(JSON.parse(header) as ProcessHeader), ...stamp }),
  })

  const ask = (code: string) => callOperation('sysrun_getpro', { code })

  /** What a save replaces; nothing when that is another process, and is to stay. */
  async function replaced(code: string): Promise<Stored | undefined> {
    if (code === page.storedCode) return { stamp: page.headerStamp }
    const reply = await withBusy('数据加载中...', () => ask(code), 300)
    if (!reply) return undefined
    if (isRefused(reply) || !reply.result) return { stamp: '0' }
    const question = getLang('编号已被流程“{0}”使用，继续保存会覆盖其名称和说明，确认覆盖吗？')
    const { cproname = '' } = reply.result
    return (await confirmRisk(
      question.replace('{0}', () => cproname),
      '替换',
    ))
      ? { stamp: reply.headerstamp }
      : undefined
  }

  // What is typed into the next dialog may be another process.
  watch(
    () => page.propVisible,
    () => (attempted = ''),
  )

  return {
    propVisible: false,
    async saveProccess(header) {
      const missing = !header.code ? '编号不能为空' : !header.name ? '名称不能为空' : ''
      if (missing) return toast.failure(missing)
      if (attempted !== header.code) {
        const before = await replaced(header.code)
        if (!before) return
        // What a try without an answer has made gets the new code.
        if (!attempted || saves.stamp !== '0' || before.stamp !== '0') saves.loaded(before)
        attempted = header.code
      }
      const reply = await saves.save(textOf(header))
      if (!reply) return
      attempted = ''
      if (isRefused(reply)) return tellFailure(new Refusal(reply))
      // Nothing could be loaded, as when the address names a process that was still to be made.
      const isEmpty = page.flow.isLocked
      page.takeHeader(header, reply)
      toast.done('保存成功')
      page.propVisible = false
      if (isEmpty) await page.loadFlowdata(header.code)
    },
  }
}
