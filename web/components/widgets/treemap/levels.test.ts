// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import type { RelationGraphInstance, RGNode } from 'relation-graph-vue3'

interface Layouter {
  placeRelativePosition(root: RGNode, nodes: RGNode[], found: object): void
}

it('leaves room for lines between high nodes, and none on top of each other', async () => {
  // The library looks at its page's scripts.
  document.head.append(document.createElement('script'))
  // A static import would run before the script element is in the page, so the module is loaded
  // only here.
  const { layInLevels } = await import('./levels')
  const node = (level: number, place: number, offsetWidth: number, offsetHeight: number) =>
    ({
      el: { offsetWidth, offsetHeight },
      lot: { level, subling: { level }, x: 0, y: 0, strengthWithChilds_from: place, strengthWithChilds: 1 },
    }) as unknown as RGNode
  const [root, wide, high] = [node(0, 0, 80, 40), node(1, 0, 300, 40), node(1, 1, 80, 160)]

  let layouter: Layouter | undefined
  const layouts = [
    {
      layoutName: 'tree',
      from: 'top',
      min_per_width: 100,
      max_per_width: 200,
      min_per_height: 100,
      max_per_height: 200,
    },
  ]
  layInLevels({
    options: { layouts, viewSize: { width: 600, height: 300 } },
    // Keeps the layouter in hand, so that the test can place nodes without drawing anything.
    setLayouter: (own: Layouter) => (layouter = own),
  } as unknown as RelationGraphInstance)
  layouter?.placeRelativePosition(root, [root, wide, high], { max_deep: 1, max_strength: 2 })

  // The levels are 40 and 160 deep, so their centres come (40 + 160) / 2 + 56 = 156 apart, over
  // the 150 asked for here.
  expect(high.lot.y).toBeGreaterThanOrEqual(40 / 2 + 160 / 2 + 50)
  // The widest node and its gap take 312, which replaces both designed widths, 100 and 200, as
  // each is less.
  expect(Number(high.lot.x) - Number(wide.lot.x)).toBeGreaterThanOrEqual(300)
})
