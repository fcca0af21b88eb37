import { computed, reactive, ref, shallowRef } from 'vue'
import type { FlowGraph } from '@common/flow/graph'
import type { Words } from '@common/sentence'
import type { FlowReply } from '@common/wire/flow'
import type { StampedReply } from '@common/wire/stamp'
import { withBusy } from '@/lib/busy'
import { getLang, getPhrase } from '@/lib/translation'
import { guardPage } from '@/lib/unsaved-work'
import type { SentSave } from '@/components/designer/core/stamped-saves'
import { createStoredDocument } from '@/components/designer/core/stored-document'
import { drawnSteps } from './drawing'
import { flowOfText, storedFlow } from './stored-flow'

interface FlowStore<NodeMeta, LinkMeta> {
  read(): Promise<FlowReply>
  write(data: string, sent: SentSave): Promise<StampedReply>
  /** What a first flow begins with. */
  blank(): FlowGraph<NodeMeta, LinkMeta>
  /** Reads what is stored, where that is more than a graph. */
  open?(text: string): FlowGraph<NodeMeta, LinkMeta>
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
}: FlowStore<NodeMeta, LinkMeta>) {
  type Graph = FlowGraph<NodeMeta, LinkMeta>
  const live = (given: Graph) => reactive(given) as Graph
  const graph = shallowRef(live(flowOfText('')))
  const isUnsaved = ref(false)
  guardPage(() => isUnsaved.value)
  const steps = drawnSteps(() => graph.value as FlowGraph)
  /** Counts how often the graph has become what it was. */
  const returns = ref(0)

  const stored = createStoredDocument({
    async read() {
      const reply = await read()
      return { text: storedFlow(reply) ?? JSON.stringify(blank()), stamp: reply.stamp, notice: reply.notice }
    },
    take(text) {
      steps.forget()
      graph.value = live(open(text))
      returns.value++
    },
    write,
  })
  /** What is stored has not been read, and must not be replaced. */
  const isLocked = computed(() => stored.state !== 'ok')

  let changes = 0
  function touch(isLate = false): void {
    changes++
    isUnsaved.value = true
    if (isLate) steps.settle()
    else steps.note()
  }
  function go(way: 'undo' | 'redo'): void {
    if (!steps[way]()) return
    changes++
    returns.value++
    isUnsaved.value = true
  }

  async function load(): Promise<void> {
    await withBusy('数据加载中...', () => stored.load())
    isUnsaved.value = false
  }

  return reactive({
    graph,
    isLocked,
    isUnsaved,
    isSaving: computed(() => stored.isSaving),
    stored,
    load,

    /** Stores the text of a checked graph; tells whether the server has it. */
    async save(data: string): Promise<boolean> {
      const sent = changes
      if (isLocked.value || !(await stored.save(data))) return false
      // The page stays in use while the server is asked.
      isUnsaved.value = changes !== sent
      return true
    },

    /** What is said of the stored flow, which lacks what is unsaved. */
    ofStored: (words: Words) => (isUnsaved.value ? getPhrase(getLang(words), '（不含未保存的修改）') : words),

    returns,
    /** To be told of whatever the user changes, and of what an answer has brought to that later. */
    touch,
    /** Take back what was drawn or set. */
    undo: () => go('undo'),
    redo: () => go('redo'),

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
