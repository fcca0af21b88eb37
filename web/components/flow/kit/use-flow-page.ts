import { computed, reactive, ref, shallowRef } from 'vue'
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
  /** Reads what is stored, where that is more than a graph. */
  open?(text: string): FlowGraph<NodeMeta, LinkMeta>
  /** Who leaves the page drops what is not saved, and is not asked. */
  dropsUnsaved?: boolean
}

export type FlowPage<NodeMeta = unknown, LinkMeta = unknown> = ReturnType<
  typeof useFlowPage<NodeMeta, LinkMeta>
>

/** What all pages share on which flows are drawn: one live graph, and its way from the server and back. */
export function useFlowPage<NodeMeta, LinkMeta>({
  read,
  write,
  blank,
  open = flowOfText,
  dropsUnsaved = false,
}: FlowStore<NodeMeta, LinkMeta>) {
  type Graph = FlowGraph<NodeMeta, LinkMeta>
  const live = (given: Graph) => reactive(given) as Graph
  const graph = shallowRef(live(flowOfText('')))
  const isUnsaved = ref(false)
  const isSaving = ref(false)
  if (!dropsUnsaved) guardPage(() => isUnsaved.value)

  const stored = createStoredDocument(
    async () => storedFlow(await read()) ?? JSON.stringify(blank()),
    (text) => (graph.value = live(open(text))),
  )
  /** What is stored has not been read, and must not be replaced. */
  const isLocked = computed(() => stored.state !== 'ok')

  let changes = 0
  function touch(): void {
    changes++
    isUnsaved.value = true
  }

  async function load(): Promise<void> {
    await withBusy('数据加载中...', () => stored.load())
    isUnsaved.value = false
  }

  async function send(data: string): Promise<boolean> {
    const sent = changes
    if (!(await stored.mayOverwrite(data))) return false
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
      // The page stays in use while the server is asked.
      isUnsaved.value = changes !== sent
      msg('保存成功', '2')
      return true
    }
    if (refusal && !refusal.reply.nosession) await alertBox(refusal.message)
    return false
  }

  return reactive({
    graph,
    isLocked,
    isUnsaved,
    isSaving,
    stored,
    load,

    /** Stores the text of a checked graph; tells whether the server has it. */
    async save(data: string): Promise<boolean> {
      if (isSaving.value || isLocked.value) return false
      isSaving.value = true
      try {
        return await send(data)
      } finally {
        isSaving.value = false
      }
    },

    /** To be told of whatever the user changes. */
    touch,

    /** Begins anew; the stored flow stays until the next save. */
    restart() {
      graph.value = live(blank())
      touch()
    },

    extend(side: 'width' | 'height') {
      graph.value[side] = Number(graph.value[side]) + 400
      touch()
    },
  })
}
