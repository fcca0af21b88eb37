// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { createApp, h, reactive, ref } from 'vue'
import type { FlowGraph, FlowNode } from '@common/flow/graph'
import { confirm } from '@/lib/messages'
import type { CanvasHandle } from './canvas'
import FlowCanvas from './FlowCanvas.vue'

// Vitest moves this above the imports, so the canvas gets the mocked confirm as well, and the test
// decides what the user answers.
vi.mock('@/lib/messages')

type Meta = { name: string }

test('asks before settings or links are lost, and not for what was only just added', async () => {
  const place = { coordinate: [0, 0] as [number, number], width: 130, height: 70 }
  const graph = reactive<FlowGraph<Meta>>({
    width: 1000,
    height: 1000,
    origin: [0, 0],
    nodeList: [{ ...place, id: 'stored', meta: { name: '审批' } }],
    linkList: [],
  }) as FlowGraph<Meta>
  const canvas = ref<CanvasHandle<Meta, unknown>>()
  createApp(() => h(FlowCanvas as never, { ref: canvas, graph })).mount(document.createElement('div'))
  const add = () => canvas.value?.addNode({ ...place, meta: { name: '' } }) as FlowNode<Meta>
  const remove = (node: FlowNode<Meta> | undefined) => canvas.value?.remove(node as FlowNode<Meta>)
  // Three new nodes: one left as it was added, one that gets a name, and one that gets a link.
  const [untouched, named, linked] = [add(), add(), add()]
  named.meta.name = '经理'
  graph.linkList.push({ id: 'l', startId: 'stored', endId: linked.id })

  // With "no" as the answer, the untouched node still goes, because nobody is asked. The stored,
  // the named and the linked node stay, which leaves three nodes and the link.
  vi.mocked(confirm).mockResolvedValue(false)
  expect(await remove(untouched)).toBe(true)
  expect(confirm).not.toHaveBeenCalled()
  for (const node of [graph.nodeList[0], named, linked]) expect(await remove(node)).toBe(false)
  expect([graph.nodeList.length, graph.linkList.length]).toEqual([3, 1])

  // With "yes" the linked node takes its link along: two nodes, no links.
  vi.mocked(confirm).mockResolvedValue(true)
  expect(await remove(linked)).toBe(true)
  expect([graph.nodeList.length, graph.linkList.length]).toEqual([2, 0])
})
