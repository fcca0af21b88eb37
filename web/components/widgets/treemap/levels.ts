import {
  Layout,
  type RelationGraphInstance,
  type RGNode,
  type RGTreeLayoutOptions,
} from 'relation-graph-vue3'

/** Between two levels, for a line with its arrow and its text, and the button that folds. */
const lineRoom = 56
const nodeGap = 12

type Placing = Parameters<InstanceType<typeof Layout.BidirectionalTreeLayouter>['placeRelativePosition']>

/**
 * A tree with room for large nodes. The library keeps the distances of the design, whatever the nodes hold: high ones
 * cover their lines, and wide ones each other.
 */
class LevelLayouter extends Layout.BidirectionalTreeLayouter {
  /** How far the nodes of each level reach in the direction in which the tree grows. */
  private depths: number[] = []

  override placeRelativePosition(...placing: Placing): void {
    const designed = this.layoutOptions
    const isUpright = designed.from !== 'left' && designed.from !== 'right'
    let breadth = 0
    this.depths = []
    for (const { el, lot } of placing[1]) {
      const { offsetWidth: width = 0, offsetHeight: height = 0 } = (el as HTMLElement | undefined) ?? {}
      const level = lot.level ?? 0
      this.depths[level] = Math.max(this.depths[level] ?? 0, isUpright ? height : width)
      if (level) breadth = Math.max(breadth, (isUpright ? width : height) + nodeGap)
    }
    const distances = isUpright
      ? (['min_per_width', 'max_per_width'] as const)
      : (['min_per_height', 'max_per_height'] as const)
    const tooSmall = distances.filter((name) => Number(designed[name]) < breadth)
    this.layoutOptions = { ...designed, ...Object.fromEntries(tooSmall.map((name) => [name, breadth])) }
    super.placeRelativePosition(...placing)
    this.layoutOptions = designed
  }

  override getLevelDistance(_node: RGNode, level: number, usual: number): number {
    let distance = 0
    for (let next = 1; next <= level; next++) {
      const sizes = (this.depths[next - 1] ?? 0) + (this.depths[next] ?? 0)
      distance += Math.max(usual, sizes / 2 + lineRoom)
    }
    return distance
  }
}

export function layInLevels(drawing: RelationGraphInstance): void {
  const options = (drawing.options.layouts?.[0] ?? { layoutName: 'tree' }) as RGTreeLayoutOptions
  drawing.setLayouter(new LevelLayouter(options, drawing.options, drawing))
}
