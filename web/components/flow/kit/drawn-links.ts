import { computed, shallowRef, toRaw, watch, type ComputedRef } from 'vue'
import type { FlowGraph, FlowLink, FlowNode } from '@common/flow/graph'
import { Crowd, rectOf, type Rect } from './crowd'
import type { Line } from './lines'
import { isStill, linkPath, type LinkPath } from './link-path'
import { chooseWays, type Choice, type Tracks } from './tracks'

export interface DrawnLink<Node, Link> {
  id: string
  link: Link
  start: Node
  end: Node
  path: ComputedRef<Line>
}

export interface DrawnLinks<Link> {
  links: ComputedRef<readonly Link[]>
  /** Where the nodes lie. */
  rects: ComputedRef<readonly Rect[]>
  tracks: ComputedRef<Tracks>
  page: ComputedRef<Rect>
}

/** How far links are moved aside, so that they don't lie on each other. */
export const lanes = [0, 10, -10, 20, -20]

/**
 * The links whose nodes are there, and where they run. A link is led anew when its own nodes move, those that it goes
 * around, or another into its way.
 */
export function useDrawnLinks<Node extends FlowNode, Link extends FlowLink>(
  graph: () => Pick<FlowGraph, 'width' | 'height' | 'origin'> & { linkList: Link[] },
  nodes: ComputedRef<ReadonlyMap<string, Node>>,
): DrawnLinks<DrawnLink<Node, Link>> {
  /** Where each node lies, read once for all its links. Coordinates are always replaced whole. */
  const rectOfNode = computed<Map<Node, ComputedRef<Rect>>>((before) => {
    const newRect = (node: Node) =>
      computed(() => rectOf({ coordinate: toRaw(node.coordinate), width: node.width, height: node.height }))
    return new Map([...nodes.value.values()].map((node) => [node, before?.get(node) ?? newRect(node)]))
  })
  const rects = computed(() => Array.from(rectOfNode.value.values(), ({ value }) => value))
  const crowd = new Crowd(() => shallowRef([]))
  watch(
    rects,
    (now, before = []) => {
      const [shown, known] = [new Set(now), new Set(before)]
      for (const rect of before) if (!shown.has(rect)) crowd.remove(rect)
      for (const rect of now) if (!known.has(rect)) crowd.add(rect)
    },
    { immediate: true },
  )
  const page = computed((): Rect => {
    const { width, height, origin } = graph()
    const [left, top] = [-origin[0], -origin[1]]
    return [left, top, left + Number(width), top + Number(height)]
  })
  const ground = computed(() => ({ nodes: crowd, page: page.value }))

  type Drawn = DrawnLink<Node, Link> & { ways: ComputedRef<LinkPath>[] }
  function newDrawn(link: Link, start: Node, end: Node): Drawn | [] {
    const [from, to] = [rectOfNode.value.get(start), rectOfNode.value.get(end)]
    if (!from || !to) return []
    const wayBeside = (beside: number) =>
      computed<LinkPath>((before) =>
        before && isStill(before, from.value, to.value, ground.value)
          ? before
          : linkPath(from.value, to.value, ground.value, beside),
      )
    const path = computed(
      (): Line => decided.value.chosen.get(drawn) ?? linkPath(from.value, to.value, ground.value),
    )
    const drawn: Drawn = { id: toRaw(link).id, link, start, end, ways: lanes.map(wayBeside), path }
    return drawn
  }

  /** Each stays the same object while others come and go. */
  const links = computed<Drawn[]>((before = []) => {
    const earlier = new Map(before.map((drawn) => [drawn.link, drawn]))
    return graph().linkList.flatMap((link) => {
      // Nobody changes where links lead: read raw, that costs no watching.
      const { startId, endId } = toRaw(link)
      const [start, end] = [nodes.value.get(startId), nodes.value.get(endId)]
      if (!start || !end) return []
      const known = earlier.get(link)
      return known?.start === start && known.end === end ? known : newDrawn(link, start, end)
    })
  })
  const decided = computed<Choice<LinkPath, Drawn>>((before) => chooseWays(links.value, before))
  return { links, rects, tracks: computed(() => decided.value.tracks), page }
}
