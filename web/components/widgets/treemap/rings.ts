import { Layout, type RelationGraphInstance, type RGNode } from 'relation-graph-vue3'

/** From ring to ring, and what a node takes of its ring: at least so much, and more for wide nodes. */
const ringDistance = 120
const nodeRoom = 90
const nodeGap = 32

/**
 * Lays nodes in rings around the root, each in the middle of its branch. In the library's own, the lines of the third
 * ring and further ones cross.
 */
class RingLayouter extends Layout.CenterLayouter {
  override placeRelativePosition(root: RGNode): void {
    const rings: { node: RGNode; middle: number }[][] = []
    let leaves = 0
    let widest = 0
    function walk(node: RGNode, level: number): void {
      const first = leaves
      widest = Math.max(widest, (node.el as HTMLElement | undefined)?.offsetWidth ?? 0)
      // The library lists children twice.
      for (const child of new Set(node.lot.childs)) walk(child, level + 1)
      if (leaves === first) leaves++
      ;(rings[level] ??= []).push({ node, middle: (first + leaves) / 2 })
    }
    walk(root, 0)

    const { x = 0, y = 0 } = root.lot
    const distance = Math.max(ringDistance, widest + nodeGap)
    const room = Math.max(nodeRoom, widest + nodeGap)
    let radius = 0
    for (const ring of rings.slice(1)) {
      radius = Math.max(radius + distance, (ring.length * room) / (2 * Math.PI))
      for (const { node, middle } of ring) {
        const angle = (middle / leaves) * 2 * Math.PI
        node.lot.x = x + radius * Math.sin(angle)
        node.lot.y = y - radius * Math.cos(angle)
      }
    }
  }
}

export function layInRings(drawing: RelationGraphInstance): void {
  const [options = { layoutName: 'center' }] = drawing.options.layouts ?? []
  drawing.setLayouter(new RingLayouter(options, drawing.options, drawing))
}
