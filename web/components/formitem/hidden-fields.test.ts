// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { h, nextTick } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { rules } from '@/components/host/rules'
import { fakeHost } from '@/components/host/testing'
import { show } from './item/testing'
import FormItem from './FormItem.vue'

vi.mock('@/lib/messages')

/** A form with the design on its page. */
async function open(list: ControlDescriptor[], ismobile = false) {
  document.body.innerHTML = ''
  const host = fakeHost([rules], { ismobile, isapproving: false, formlock: false })
  host.controls.list = list
  host.setRules()
  show(host, () => host.controls.list.map((config) => h(FormItem, { config })), {})
  await host.whenReady()
  return host
}

const field = (settings: object = {}): ControlDescriptor => ({
  ...{ type: 'text', field: 'f', options: { required: true } },
  ...settings,
})
const hidden = field({ options: { required: true, visible: false } })
const tabs = (visible: boolean) => ({
  type: 'tabpanel',
  cols: [{ name: 'a' }, { name: 'b', visible, items: [field()] }],
})
const column = (settings: object) => ({ type: 'container', asideitems: [field()], ...settings })

test.each<[string, ControlDescriptor[], boolean, boolean?]>([
  ['a field', [field()], true],
  ['an option hides it', [hidden], false],
  ['its design', [field({ visible: false })], false],
  ['its formula', [field({ visibleformula: 'return false' })], false],
  ['its design, on phones', [field({ mobilehidden: 1 })], false, true],
  ['the formula of a block', [{ type: 'view', visibleformula: 'return false', cols: [field()] }], false],
  ['the option of a card', [{ type: 'card', options: { visible: false }, cols: [field()] }], false],
  ['its tab', [tabs(false)], false],
  ['its column', [column({ layout: 'lr', aside: { visible: false } })], false],
  ['the layout', [column({ layout: 'ud' })], false],
  ['one of two controls is shown', [hidden, field()], true],
  ['it is shown for a filter', [hidden, field({ isfilter: 1 })], false],
  ['a closed tab', [tabs(true)], true],
  ['a closed panel', [{ type: 'collapse', cols: [{ name: 'a', items: [field()] }] }], true],
  ['a closed card', [{ type: 'card', collapsed: 1, cols: [field()] }], true],
  ['a closed drawer', [{ type: 'view', name: 'v', mobiledistypepc: 'rtl', cols: [field()] }], true],
  ['hidden in a closed drawer', [{ type: 'view', mobiledistypepc: 'rtl', cols: [hidden] }], false],
  ['the row of a card', [{ type: 'card', databind: 1, datasource: 'rows', cols: [field()] }], false],
])('what the user can not fill is not required: %s', async (_, list, isRequired, isPhone) => {
  const host = await open(list, isPhone)
  expect(host.checkValidate()).toBe(!isRequired)
})

test('a field that scripts hide and show is required while it is there', async () => {
  const host = await open([field()])
  const checks = [true, false, true].map((isVisible) => {
    host.setHeadVisible(['f'], isVisible)
    return host.checkValidate()
  })
  expect(checks).toEqual([false, true, false])
})

test('Enter leads over a hidden field', async () => {
  const [first, hiddenNext, next] = ['a', 'b', 'c'].map((name) => ({
    type: 'text',
    name,
    field: name,
    key: name,
  }))
  const { inputControls } = await open([
    { ...first },
    { ...hiddenNext, options: { visible: false } },
    { ...next },
  ])
  document
    .querySelector('input')
    ?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
  expect(inputControls.map(({ iscurrent }) => Boolean(iscurrent))).toEqual([false, false, true])
})

test('a hidden control demands no attachment', async () => {
  const options = { multiple: true, notempty: true, classcode: 'c', classname: '合同' }
  const { controls, attachment } = await open([{ type: 'upload', name: 'u', options }])
  const isDemanded = () => Reflect.get(attachment.att_c ?? {}, 'notempty')
  expect(isDemanded()).toBe(true)
  for (const control of controls.list) control.visible = false
  await nextTick()
  expect(isDemanded()).toBe(false)
})
