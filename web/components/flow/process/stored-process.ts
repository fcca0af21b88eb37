import { computed } from 'vue'
import { isBlank } from '@common/blank'
import { readGraph } from '@common/flow/graph'
import type { EtlGraph, EtlMeta, LinkMeta, ProcessParameter } from '@common/etl/process'
import { parseRecord } from '@common/record-text'
import type { OpReply } from '@common/reply'
import type { HostFeature } from '@/components/host/host'
import { withBusy } from '@/lib/busy'
import { toast } from '@/lib/messages'
import { accepted, callOperation } from '@/lib/request/operation'
import { asMarkup } from '@/kit/escape'
import { useFlowPage } from '../kit/use-flow-page'
import type { ProcessKind } from './kind'
import type { OpenNode, StoredProcess } from './page'

type StoredTexts = { cdata: string; cparalist: string }
type ReadReply = OpReply<Partial<StoredTexts & Record<string, string>> | null> & { result1?: unknown }

/** Both texts of a stored process as one, by which the page knows what it has seen. */
const pack = ({ cdata, cparalist }: Partial<StoredTexts>): string =>
  JSON.stringify({ cdata: cdata ?? '', cparalist: cparalist ?? '' })
const unpack = (text: string) => JSON.parse(text) as StoredTexts

/** Loads, saves and publishes. */
export const storedProcess =
  ({
    operations,
    codeKey,
    nameKey,
    parameters,
    saveFault,
  }: Pick<ProcessKind, 'operations' | 'codeKey' | 'nameKey' | 'parameters' | 'saveFault'>): HostFeature<
    StoredProcess,
    OpenNode
  > =>
  (page) => {
    /** Says more than both texts. */
    let answer = {} as ReadReply

    const flow = useFlowPage<EtlMeta, LinkMeta>({
      async read() {
        const { code } = page.flowData
        answer = accepted(await callOperation<ReadReply>(operations.read, { code }))
        return { bsuc: true, result: { cflowdata: pack(answer.result ?? {}) } }
      },
      async write(text) {
        const { cdata: data, cparalist: paralist } = unpack(text)
        const { code } = page.flowData
        const reply = accepted(await callOperation<ReadReply>(operations.write, { code, data, paralist }))
        offerPublishing(reply, code)
        return reply
      },
      open(text) {
        const { cdata, cparalist } = unpack(text)
        if (!isBlank(cparalist)) page.flowData.paramlist = parseRecord<ProcessParameter[]>(cparalist)
        return isBlank(cdata) ? blank() : readGraph(cdata)
      },
      blank,
      dropsUnsaved: true,
    })
    // Without a code in the address nothing is stored that a save could replace.
    flow.stored.saved(pack({}))

    function offerPublishing({ result1 }: { result1?: unknown }, code: string): void {
      page.storedCode = code
      page.bpubvisible = String(result1) === '1'
    }

    function clearMarks(): void {
      for (const { meta } of page.prodata.nodeList) Object.assign(meta, { error: '', sqlstr: '' })
    }

    return {
      flowData: { code: '', name: '', memo: '', paramlist: parameters() },
      flow,
      prodata: computed(() => flow.graph as EtlGraph),
      bpubvisible: false,
      storedCode: '',
      async loadFlowdata(code) {
        page.flowData.code = code
        await flow.load()
        if (flow.isLocked) return
        const { result } = answer
        Object.assign(page.flowData, {
          code: result?.[codeKey] || code,
          name: result?.[nameKey] ?? '',
          memo: result?.cmemo ?? '',
        })
        offerPublishing(answer, page.flowData.code)
      },
      takeHeader(header, reply) {
        if (header.code !== page.flowData.code) {
          flow.stored.saved(pack({}))
          flow.touch()
        }
        Object.assign(page.flowData, header)
        offerPublishing(reply, header.code)
      },
      async saveData() {
        clearMarks()
        const fault = saveFault?.(page.prodata)
        if (fault) {
          page.curID = fault.node.meta.id
          page.canvas?.show(fault.node.id)
          return toast.warning(asMarkup(fault.text))
        }
        const { paramlist } = page.flowData
        await flow.save(pack({ cdata: JSON.stringify(page.prodata), cparalist: JSON.stringify(paramlist) }))
      },
      async doPublish() {
        clearMarks()
        const { code } = page.flowData
        const reply = await withBusy('发布中...', async () =>
          accepted(await callOperation<OpReply>(operations.publish, { code })),
        )
        if (!reply) return
        page.bpubvisible = false
        flow.tellDone('发布成功')
      },
      setBig: (side) => flow.extend(side === 'w' ? 'width' : 'height'),
    }
  }

const blank = (): EtlGraph => ({ width: '4000', height: '4000', origin: [0, 0], nodeList: [], linkList: [] })
