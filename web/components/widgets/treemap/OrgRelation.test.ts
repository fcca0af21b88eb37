// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, it, vi } from 'vitest'
import { createApp, h, type Slots } from 'vue'
import type { Host } from '@/components/host'
import { createWidget } from '../widget/widget'
import type { Graph } from './graph'
import OrgRelation from './OrgRelation.vue'

// The real cleaner needs a real browser.
vi.mock('@/kit/markup', () => ({ styledMarkup: (html: string) => html.replace(/ onerror="[^"]*"/, '') }))
// Stands in for the drawing component: it hands each node to the `node` slot, so that what
// OrgRelation puts there lands in the page without any layout.
vi.mock('./GraphView.vue', () => ({
  default: ({ graph }: { graph: Graph }, { slots }: { slots: Slots }) =>
    graph.nodes.map((node) => slots.node?.({ node })),
}))

it('draws what a format script makes of a row, once it is cleaned', () => {
  const entry = {
    type: 'orgrelation',
    view: vi.fn<never>(),
    rows: { code: 'datasource' },
  }
  const config = { datasource: 'people', idfield: 'id' }
  const remotedata = { people: [{ id: 1, name: '<img src="x" onerror="alert(1)">' }] }
  const widget = createWidget(entry, { config }, { form: { remotedata } as unknown as Host, part: null })
  // The script puts the row's name in unescaped, so the `onerror` in it reaches the finished
  // markup and has to go there.
  widget.nodeFormat = ({ name }: { name: string }) => `<b>${name}</b>`

  const page = document.createElement('div')
  createApp(() => h(OrgRelation, { widget })).mount(page)
  // Fails if the markup is shown as text, and also if the handler is still on the image.
  expect(page.querySelector('b')?.innerHTML).toBe('<img src="x">')
})
