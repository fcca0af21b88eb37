/*
 * Moves a third node near, into and out of the way of one link, and compares the lines that
 * `useDrawnLinks` gives for it.
 */
import { expect, test } from 'vitest'
import { computed, nextTick, reactive } from 'vue'
import type { FlowGraph, FlowNode } from '@common/flow/graph'
import { useDrawnLinks } from './drawn-links'

test('a link is led anew when a node gets into its way and when it leaves, and by nothing else', async () => {
  const node = (id: string, x: number, y: number): FlowNode => ({
    id,
    coordinate: [x, y],
    width: 130,
    height: 70,
    meta: {},
  })
  const graph = reactive<FlowGraph>({
    width: 2000,
    height: '2000',
    origin: [0, 0],
    nodeList: [node('a', 200, 20), node('b', 200, 400), node('c', 600, 200)],
    linkList: [{ id: 'ab', startId: 'a', endId: 'b' }],
  })
  const nodes = computed(() => new Map(graph.nodeList.map((each) => [each.id, each])))
  const { links } = useDrawnLinks(() => graph, nodes)
  const path = () => links.value[0]?.path.value
  const moved = async (x: number, y: number) => {
    Object.assign(graph.nodeList[2] as FlowNode, { coordinate: [x, y] })
    // The crowd gets the new rectangle from a watcher in this flush; a path read sooner would be
    // judged by the old one.
    await nextTick()
    return path()
  }
  const straight = path()
  // `toBe`, since a link that `isStill` must keep the very same line object; after the detour an
  // equal new one is enough.
  expect(await moved(450, 200)).toBe(straight)
  const around = await moved(200, 200)
  expect(around).not.toEqual(straight)
  expect(await moved(600, 200)).toEqual(straight)
})
