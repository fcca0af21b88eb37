// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, it, vi } from 'vitest'
import { createApp, h } from 'vue'
import GraphView from './GraphView.vue'

/**
 * Calls to vi.mock are moved above the imports, so what their factories use has to be hoisted as
 * well. The methods do nothing or resolve at once; only zoomToFit is watched.
 */
const drawing = vi.hoisted(() => ({
  options: { canvasOffset: {}, viewSize: {} },
  getNodeById: () => undefined,
  setJsonData: () => Promise.resolve(),
  refresh: () => Promise.resolve(),
  setZoom: () => undefined,
  setCanvasOffset: () => undefined,
  moveToCenter: () => undefined,
  zoomToFit: vi.fn<() => void>(),
}))
vi.mock('relation-graph-vue3', () => ({
  RGMiniView: 'div',
  Layout: { ForceLayouter: Object, BidirectionalTreeLayouter: Object, CenterLayouter: Object },
  default: { expose: ['getInstance'], methods: { getInstance: () => drawing }, render: () => h('div') },
}))

it('shows the whole graph, also to somebody who has touched it before it was laid out', async () => {
  const page = document.createElement('div')
  const graph = { rootId: 1, nodes: [{ id: 1 }], links: [] } as never
  createApp(() => h(GraphView, { graph, options: {}, canPick: false, hasMiniView: false })).mount(page)
  // The wheel turns right after mounting, before any promise of the drawing can have resolved.
  // Such an early touch must not keep the graph from being fitted.
  page.firstElementChild?.dispatchEvent(new WheelEvent('wheel', { deltaY: 100 }))
  await vi.waitFor(() => expect(drawing.zoomToFit).toHaveBeenCalled())
})
