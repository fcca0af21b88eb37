// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import { h } from 'vue'
import type { ControlDescriptor, FormSettings } from '@common/design'
import { followDesign, followDisplay, isInSight } from './in-sight'
import { formHost, place } from './testing'

const chart = (datasource: string): ControlDescriptor => ({ type: 'chart-bar', options: { datasource } })
const text = (displaytext: string): ControlDescriptor => ({ type: 'label', options: { displaytext } })

const part: ControlDescriptor = { type: 'portalpart' }
// The part's own descriptor never says "sales", so its case passes only if the search goes on into
// the design registered here.
followDesign(part, () => ({ list: [chart('sales')] }))

// With no control at all, nothing names the data set even when hidden controls are counted, so it
// stays in sight. A computed key such as 'sa' + 'les' may reach any data set, while plain names
// like a and ['b'] rule out "sales".
test.each<[string, FormSettings, ControlDescriptor[], ControlDescriptor[], boolean]>([
  ['a chart in a closed tab', {}, [], [chart('sales')], false],
  ['an open chart beside it', {}, [chart('Sales')], [chart('sales')], true],
  [
    'a text that shows a figure of it',
    {},
    [text('{{form.remotedata.sales[0].sum}}')],
    [chart('sales')],
    true,
  ],
  ['a script of the page', { afterlistload: 'sum(this.remotedata.sales)' }, [], [chart('sales')], true],
  [
    'a script that computes its name',
    { afterlistload: "sum(this.remotedata['sa' + 'les'])" },
    [],
    [chart('sales')],
    true,
  ],
  ['a script that takes all', { afterlistload: 'const { remotedata } = this' }, [], [chart('sales')], true],
  [
    'a script of another one',
    { afterlistload: "this.remotedata.a + this.remotedata?.['b']" },
    [],
    [chart('sales')],
    false,
  ],
  ['a part that shows it too', {}, [part], [chart('sales')], true],
  ['no control at all', {}, [], [], true],
])('a data set is in sight with %s: %j %j %j %j', (_what, form, open, closed, expected) => {
  const host = formHost()
  // The tabpanel itself is never followed, so the search enters it and stops at the closed
  // controls inside.
  host.controls = { form, list: [...open, { type: 'tabpanel', cols: [{ name: 'a', items: closed }] }] }
  // followDisplay needs the running setup, since it takes the current instance and cleans up with
  // its scope.
  const draw = (control: ControlDescriptor, isOpen: boolean) => ({
    setup() {
      followDisplay(control)
      return () => h('div', { style: { display: isOpen ? 'block' : 'none' } })
    },
  })
  place(
    host,
    () => () =>
      [
        ...open.map((control) => h(draw(control, true))),
        ...closed.map((control) => h(draw(control, false))),
      ] as never,
  )
  // This must come after drawing: a control without a recorded place is not hidden, so the closed
  // chart would count as seen.
  expect(isInSight(host, 'sales')).toBe(expected)
})
