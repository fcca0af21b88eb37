import { reactive, ref, shallowRef } from 'vue'
import type { FlowGraph } from '@common/flow/graph'
import type { OpReply } from '@common/reply'
import { withBusy } from '@/lib/busy'
import { alertBox, msg } from '@/lib/messages'
import { accepted, Refusal } from '@/lib/request/operation'
import { guardPage } from '@/lib/unsaved-work'
import { createStoredDocument } from '@/components/designer/core/stored-document'
import { flowOfText, storedFlow, type FlowReply } from './stored-flow'

interface FlowStore<NodeMeta, LinkMeta> {
  read(): Promise<FlowReply>
  write(data: string): Promise<OpReply>
  /** What a first flow begins with. */
  blank(): FlowGraph<NodeMeta, LinkMeta>
}

/** What all pages share on which flows are drawn: one live graph, and its way from the server and back. */
export function useFlowPage<NodeMeta, LinkMeta>({ read, write, blank }: FlowStore<NodeMeta, LinkMeta>) {
  type Graph = FlowGraph<NodeMeta, LinkMeta>
  const live = (given: Graph) => reactive(given) as Graph
  const graph = shallowRef(live(flowOfText('')))
  /** "new": nobody has stored a flow yet; "failed": what is stored could not be read, and must not be replaced. */
  const loadState = ref<'loading' | 'new' | 'ok' | 'failed'>('loading')
  const isUnsaved = ref(false)
  const isSaving = ref(false)
  guardPage(() => isUnsaved.value)

  let isNew = false
  const stored = createStoredDocument(
    async () => {
      const text = storedFlow(await read())
      isNew = text === undefined
      return text ?? JSON.stringify(blank())
    },
    (text) => (graph.value = live(flowOfText(text))),
  )

  async function load(): Promise<void> {
    loadState.value = 'loading'
    await withBusy('数据加载中...', () => stored.load())
    loadState.value = stored.state === 'ok' && isNew ? 'new' : stored.state
    isUnsaved.value = false
  }

  async function send(data: string): Promise<boolean> {
    if (!(await stored.mayOverwrite(data))) return false
    const wasUnsaved = isUnsaved.value
    // What is edited from here on is not in the request.
    isUnsaved.value = false
    const refusal = await withBusy('数据保存中...', async () => {
      try {
        accepted(await write(data))
        return 'none'
      } catch (error) {
        if (error instanceof Refusal) return error
        throw error
      }
    })
    if (refusal === 'none') {
      stored.saved(data)
      loadState.value = 'ok'
      msg('保存成功', '2')
      return true
    }
    isUnsaved.value ||= wasUnsaved
    if (refusal && !refusal.reply.nosession) await alertBox(refusal.message)
    return false
  }

  return reactive({
    graph,
    loadState,
    isUnsaved,
    isSaving,
    stored,
    load,

    /** Stores the text of a checked graph; tells whether the server has it. */
    async save(data: string): Promise<boolean> {
      if (isSaving.value || !['ok', 'new'].includes(loadState.value)) return false
      isSaving.value = true
      try {
        return await send(data)
      } finally {
        isSaving.value = false
      }
    },

    /** To be told of whatever the user changes. */
    touch() {
      isUnsaved.value = true
    },

    /** Begins anew; the stored flow stays until the next save. */
    restart() {
      graph.value = live(blank())
      isUnsaved.value = true
    },

    extend(side: 'width' | 'height') {
      graph.value[side] = Number(graph.value[side]) + 400
      isUnsaved.value = true
    },
  })
}
