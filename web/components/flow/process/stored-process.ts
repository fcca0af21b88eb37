/*
 * Gives a process page its loading, saving and publishing, with the server operations and column
 * names supplied by the kind. The graph and the parameter list are two stored texts, but the flow
 * helper gets them packed into one string, so that a single stamp covers both. Reading also leaves
 * the whole reply in `answer`, from which loadFlowdata then fills name, memo, header stamp and
 * publish button. The code in page.flowData has to be set before a load or a save, because the
 * requests take it from there.
 */
import { computed } from 'vue'
import { isBlank } from '@common/blank'
import { readGraph } from '@common/flow/graph'
import type { EtlGraph, EtlMeta, LinkMeta, ProcessParameter } from '@common/etl/process'
import { parseRecord } from '@common/record-text'
import { isRefused } from '@common/reply'
import type { ProcessReply } from '@common/wire/etl'
import { sendSeen } from '@/components/designer/core/stamped-saves'
import type { HostFeature } from '@/components/host/host'
import { withBusy } from '@/lib/busy'
import { toast } from '@/lib/messages'
import { accepted, callOperation, Refusal } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'
import { asMarkup } from '@/kit/escape'
import { useFlowPage } from '../kit/use-flow-page'
import type { ProcessKind } from './kind'
import type { OpenNode, StoredProcess } from './page'

type StoredTexts = { cdata: string; cparalist: string }

/** Both texts of a stored process as one, by which the page knows what it has seen. */
const pack = ({ cdata, cparalist }: Partial<StoredTexts>): string =>
  JSON.stringify({ cdata: cdata ?? '', cparalist: cparalist ?? '' })
/**
 * Fits only what `pack` made: both keys are then present, with '' for a text that was missing.
 */
const unpack = (text: string) => JSON.parse(text) as StoredTexts

/** Loads, saves and publishes. */
export const storedProcess =
  ({
    operations,
    codeKey,
    nameKey,
    parameters,
    saveFault,
    publishGap,
    loaded,
  }: Pick<
    ProcessKind,
    'operations' | 'codeKey' | 'nameKey' | 'parameters' | 'saveFault' | 'publishGap' | 'loaded'
  >): HostFeature<StoredProcess, OpenNode> =>
  (page) => {
    /** Says more than both texts. */
    let answer = {} as ProcessReply

    const flow = useFlowPage<EtlMeta, LinkMeta>({
      async read() {
        const { code } = page.flowData
        answer = accepted(await callOperation(operations.read, { code }))
        return { bsuc: true, result: { cflowdata: pack(answer.result ?? {}) }, stamp: answer.stamp }
      },
      async write(text, stamp) {
        const { cdata: data, cparalist: paralist } = unpack(text)
        const { code } = page.flowData
        const reply = await callOperation(operations.write, { code, data, paralist, ...stamp })
        // A refused write leaves storedCode and the publish button as they were. The code was
        // taken before the request, so a change of it in the meantime is not recorded as stored.
        if (!isRefused(reply)) offerPublishing(reply, code)
        return reply
      },
      // A blank parameter text keeps the list that the page already has, and a blank graph text
      // returns before `loaded`, so that hook only sees graphs that were stored.
      open(text) {
        const { cdata, cparalist } = unpack(text)
        if (!isBlank(cparalist)) page.flowData.paramlist = parseRecord<ProcessParameter[]>(cparalist)
        if (isBlank(cdata)) return blank()
        const graph = readGraph<EtlMeta, LinkMeta>(cdata)
        loaded?.(graph)
        return graph
      },
      blank,
    })
    // Without a code in the address nothing is stored that a save could replace.
    flow.stored.saved(pack({}))

    // Compared as text, so 1 and '1' both show the button, while a missing result1 hides it.
    function offerPublishing({ result1 }: { result1?: unknown }, code: string): void {
      page.storedCode = code
      page.bpubvisible = String(result1) === '1'
    }

    // Empties the marks in the nodes themselves. It has to run before saveData turns prodata into
    // JSON, or old errors and SQL would be stored with the graph.
    function clearMarks(): void {
      for (const { meta } of page.prodata.nodeList) Object.assign(meta, { error: '', sqlstr: '' })
    }

    return {
      flowData: { code: '', name: '', memo: '', paramlist: parameters() },
      flow,
      prodata: computed(() => flow.graph as EtlGraph),
      bpubvisible: false,
      storedCode: '',
      headerStamp: undefined,
      async loadFlowdata(code) {
        page.flowData.code = code
        await flow.load()
        if (flow.isLocked) return
        const { result } = answer
        // An empty code in the answer falls back to the requested one, whereas an empty name or
        // memo is kept as it is.
        Object.assign(page.flowData, {
          code: result?.[codeKey] || code,
          name: result?.[nameKey] ?? '',
          memo: result?.cmemo ?? '',
        })
        page.headerStamp = answer.headerstamp
        offerPublishing(answer, page.flowData.code)
      },
      takeHeader(header, reply) {
        if (header.code !== page.flowData.code) {
          // Worked out before the stored text is reset and before the header is assigned. A new
          // page without edits stays unmarked, but a process stored as 'A' that gets the code 'B'
          // is touched even if nobody drew anything.
          const isUntouched = !page.storedCode && !flow.isUnsaved
          flow.stored.saved(pack({}))
          // What was drawn is not stored under the new code yet.
          if (!isUntouched) flow.touch()
        }
        Object.assign(page.flowData, header)
        page.headerStamp = reply.stamp
        offerPublishing(reply, header.code)
      },
      async saveData() {
        clearMarks()
        const fault = saveFault?.(page.prodata)
        if (fault) {
          // The selection goes by the id in the node's meta, the canvas by the id of the node
          // itself.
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
        const reply = await sendSeen(flow.stored.stamp, (stamp) =>
          withBusy('发布中...', () => callOperation(operations.publish, { code, ...stamp })),
        )
        // Without a reply nothing is said here and the button stays, so publishing can be tried
        // again.
        if (!reply) return
        if (isRefused(reply)) return tellFailure(new Refusal(reply))
        page.bpubvisible = false
        toast.done(flow.ofStored('发布成功'))
        if (reply.notice) toast.note(reply.notice)
        // With unsaved changes the graph on the page is not the one just published, so it is not
        // searched for gaps.
        const gap = flow.isUnsaved ? '' : publishGap?.(page.prodata)
        if (gap) toast.warning(asMarkup(gap), 6000)
      },
      setBig: (side) => flow.extend(side === 'w' ? 'width' : 'height'),
    }
  }

/**
 * A function, so that two pages never share the arrays of one blank graph.
 */
const blank = (): EtlGraph => ({ width: '4000', height: '4000', origin: [0, 0], nodeList: [], linkList: [] })
