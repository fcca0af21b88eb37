/*
 * Gives a drawing a force layouter that keeps boxes apart: after the library's own repulsion of a
 * pair, the first node gets an extra push while the two overlap or stand closer than the gap.
 */
import { Layout, type RelationGraphInstance } from 'relation-graph-vue3'

const nodeGap = 24

type Pair = Parameters<InstanceType<typeof Layout.ForceLayouter>['addGravityByNode']>

/** Nodes that repel each other. For the library they are points, so that wide ones would lie on their neighbours. */
class BoxLayouter extends Layout.ForceLayouter {
  override addGravityByNode(...pair: Pair): void {
    super.addGravityByNode(...pair)
    const [node, other] = pair
    const aside = node.x + node.forceCenterOffset_X - other.x - other.forceCenterOffset_X
    const below = node.y + node.forceCenterOffset_Y - other.y - other.forceCenterOffset_Y
    // With half widths of 50 and 50 and centres 90 apart, 100 + 24 - 90 leaves 34 too much, for a
    // push of 13.6.
    const overWidth = node.forceCenterOffset_X + other.forceCenterOffset_X + nodeGap - Math.abs(aside)
    const overHeight = node.forceCenterOffset_Y + other.forceCenterOffset_Y + nodeGap - Math.abs(below)
    if (overWidth <= 0 || overHeight <= 0) return
    if (overWidth < overHeight) this.addFtoNode(node, Math.sign(aside) * overWidth * 0.4, 0)
    else this.addFtoNode(node, 0, Math.sign(below) * overHeight * 0.4)
  }
}

export function layByForces(drawing: RelationGraphInstance): void {
  const [options = { layoutName: 'force' }] = drawing.options.layouts ?? []
  drawing.setLayouter(new BoxLayouter(options, drawing.options, drawing))
}
