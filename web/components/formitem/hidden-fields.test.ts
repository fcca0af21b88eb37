// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, onTestFinished, test, vi } from 'vitest'
import { h, nextTick } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { approvalTask } from '@/components/host/approval/task'
import { saveProblems } from '@/components/host/record/checks'
import { noFileEdits } from '@/components/host/record/open-record'
import { rules } from '@/components/host/rules'
import { fakeHost } from '@/components/host/testing'
import { show } from './item/testing'
import FormItem from './FormItem.vue'

vi.mock('@/lib/messages')

/** A form with the design on its page. */
async function open(list: ControlDescriptor[], ismobile = false) {
  // Rendered pages stay in the document after a case ends, and later cases ask the whole document
  // for its first input, text area or field, so leftovers would answer for them.
  document.body.innerHTML = ''
  const members = { ismobile, isapproving: false, formlock: false, fileedits: noFileEdits() }
  const host = fakeHost([rules, approvalTask], members)
  host.controls.list = list
  host.setRules()
  show(host, () => host.controls.list.map((config) => h(FormItem, { config })), {})
  await host.whenReady()
  return host
}

/**
 * Settings replace whole properties and are not merged into them. A case that passes options
 * therefore loses the usual required: true unless it repeats it, and options: {} gives a field
 * that its design doesn't require.
 */
const field = (settings: object = {}): ControlDescriptor => ({
  ...{ type: 'text', field: 'f', options: { required: true } },
  ...settings,
})
const hidden = field({ options: { required: true, visible: false } })
/**
 * The field lies in the second tab, so that with visible true it stands for a tab that is there
 * but not opened, and with false for one that the user can't reach.
 */
const tabs = (visible: boolean) => ({
  type: 'tabpanel',
  cols: [{ name: 'a' }, { name: 'b', visible, items: [field()] }],
})
const column = (settings: object) => ({ type: 'container', asideitems: [field()], ...settings })

// The third entry says whether the empty field is still asked for, the fourth whether the page is
// a phone's. What a design, option or formula hides is not asked for, while what is merely closed
// is, since the user can open it. One shown input for the field suffices. A filter or a label
// doesn't count as one beside a hidden input, yet a label alone keeps the requirement.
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
  ['it is shown in a label', [hidden, field({ type: 'label' })], false],
  ['a label alone shows it', [field({ type: 'label' })], true],
  ['a closed tab', [tabs(true)], true],
  ['a closed panel', [{ type: 'collapse', cols: [{ name: 'a', items: [field()] }] }], true],
  ['a closed card', [{ type: 'card', collapsed: 1, cols: [field()] }], true],
  ['a closed drawer', [{ type: 'view', name: 'v', mobiledistypepc: 'rtl', cols: [field()] }], true],
  ['hidden in a closed drawer', [{ type: 'view', mobiledistypepc: 'rtl', cols: [hidden] }], false],
  ['the row of a card', [{ type: 'card', databind: 1, datasource: 'rows', cols: [field()] }], false],
])('what the user can not fill is not required: %s', async (_, list, isRequired, isPhone) => {
  const host = await open(list, isPhone)
  // Nothing is ever filled in, so the check fails exactly where the field is required: true in the
  // table means that false is expected here.
  expect(host.checkValidate()).toBe(!isRequired)
})

test('a field that scripts hide and show is required while it is there', async () => {
  const host = await open([field()])
  // The field stays empty throughout, so shown, hidden and shown again gives false, true, false.
  // The last value proves that hiding suspends the rule and does not drop it.
  const checks = [true, false, true].map((isVisible) => {
    host.setHeadVisible(['f'], isVisible)
    return host.checkValidate()
  })
  expect(checks).toEqual([false, true, false])
})

test('what a script requires is asked for also from those who had hidden it', async () => {
  const host = await open([field({ options: {} })])
  host.headHiddenItems = { f: true }
  host.setCustomHidden()
  expect(host.checkValidate()).toBe(true)
  // The user's own choice to hide the field is still in place here. The new rule outweighs it and
  // the check fails, whereas hiding by a script, as below, takes the demand away again.
  host.changeRule(['f'])
  expect(host.checkValidate()).toBe(false)
  host.setHeadVisible(['f'], false)
  expect(host.checkValidate()).toBe(true)
})

test.each(['text', 'label', 'tag', 'upload', 'progress', 'image'])(
  'a step hides its field from an approver in a %s',
  async (type) => {
    // An image names its field within its options, the other types at the top of the descriptor.
    // The step has to find the field in both places.
    const bound = type === 'image' ? { options: { field: 'f' } } : { field: 'f', options: {} }
    const host = await open([{ type, key: 'f', title: 'F', ...bound }])
    Object.assign(host, { approvehead: { hiddenfield: ['f'] }, apporvebodys: [] })
    const isDrawn = () => Boolean(document.querySelector('.zolvacontrol > *'))
    // Without waiting for the first drawing, the later check that nothing is drawn could pass
    // simply because the control had not appeared yet.
    await vi.waitFor(() => expect(isDrawn()).toBe(true))
    Object.assign(host, { isapproving: true })
    await nextTick()
    expect(isDrawn()).toBe(false)
    Object.assign(host, { isapproving: false })
    await nextTick()
    expect(isDrawn()).toBe(true)
  },
)

test('an approver sees what their step requires, though they had hidden it', async () => {
  const host = await open([field({ options: {} })])
  const isDrawn = () => Boolean(document.querySelector('.field'))
  host.headHiddenItems = { f: true }
  host.setCustomHidden()
  await nextTick()
  expect(isDrawn()).toBe(false)
  // Three sources meet in this case: the user's hidden items, what the step requires and what it
  // hides. A requirement of the step brings the field back, and choosing anew doesn't hide it
  // again.
  Object.assign(host, { approvehead: { require: ['f'] }, apporvebodys: [], isapproving: true })
  await nextTick()
  expect(isDrawn()).toBe(true)
  // They choose anew what they hide, and show again what the step keeps from them.
  host.setCustomHidden()
  await nextTick()
  expect(isDrawn()).toBe(true)
  // The roles are now reversed: the user asks to see the field and the step withholds it. The step
  // wins here too.
  Object.assign(host, { approvehead: { hiddenfield: ['f'] }, headHiddenItems: { f: false } })
  host.setCustomHidden()
  await nextTick()
  expect(isDrawn()).toBe(false)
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
  // The hidden field keeps its place among the inputs, hence three entries. Enter in the first one
  // passes over the second and makes the third current.
  expect(inputControls.map(({ iscurrent }) => Boolean(iscurrent))).toEqual([false, false, true])
})

test('a hidden control demands no attachment', async () => {
  const options = { multiple: true, notempty: true, classcode: 'c', classname: '合同' }
  const { controls, attachment } = await open([{ type: 'upload', name: 'u', options }])
  // A missing entry would give undefined and fail both checks below. The entry for class c must
  // therefore outlive the hiding, with its demand turned from true to false.
  const isDemanded = () => Reflect.get(attachment.att_c ?? {}, 'notempty')
  expect(isDemanded()).toBe(true)
  for (const control of controls.list) control.visible = false
  await nextTick()
  expect(isDemanded()).toBe(false)
})

const written: ControlDescriptor = {
  type: 'office',
  name: 'contract',
  savemode: 'blob',
  docfield: 'bcontract',
}

test('a document that stays on the page while it is hidden keeps no demand for attachments there', async () => {
  const single = { type: 'upload', key: 'u', field: 'scan', title: '扫描件', options: { notempty: true } }
  const options = { notempty: true, multiple: true, classcode: 'c', classname: '合同' }
  // The document shares the tab with both uploads. One upload is bound to a field and reported by
  // its title, the other belongs to a class and is reported by the class name.
  const items = [written, single, { type: 'upload', key: 'v', options }]
  const tab: ControlDescriptor = { name: 'b', items }
  const host = await open([{ type: 'tabpanel', cols: [{ name: 'a' }, tab] }])
  await vi.waitFor(() => expect(host.attachment.upload_c).toBeDefined())
  expect([...saveProblems(host, [])]).toEqual(['附件扫描件未上传', '附件合同未上传'])
  // Index 1 is the second tab, the one that holds the document and the uploads.
  for (const { cols } of host.controls.list) Object.assign(cols?.[1] ?? {}, { visible: false })
  await nextTick()
  expect([...saveProblems(host, [])]).toEqual([])
})

// Each case brings its own way of hiding. The formula reads data.off, which the common code sets,
// so its function has nothing to do.
test.each<[string, ControlDescriptor, (config: ControlDescriptor, isVisible: boolean) => unknown]>([
  [
    'the formula of its block',
    { type: 'view', cols: [written], visibleformula: 'return !this.form.data.off' },
    () => undefined,
  ],
  ['its card', { type: 'card', cols: [written] }, (card, visible) => (card.options = { visible })],
  [
    'its tab',
    { type: 'tabpanel', cols: [{ name: 'a' }, { name: 'b', items: [written] }] },
    ({ cols: [, tab] = [] }, visible) => Object.assign(tab ?? {}, { visible }),
  ],
])('a document that is hidden keeps what was written, and is saved: %s', async (_, design, setVisible) => {
  // The faked clock moves on with real time, otherwise waiting for the document to load could
  // stall.
  vi.useFakeTimers({ shouldAdvanceTime: true })
  onTestFinished(() => void vi.useRealTimers())
  const host = await open([design])
  const { data, docrefs, controls } = host
  const area = () => document.querySelector('textarea')
  await vi.waitFor(() => expect(docrefs.contract?.loadok).toBe(true))
  docrefs.contract?.newDocument()
  await nextTick()
  const text = area()
  if (text) text.value = '第一条'
  // Setting the value from code fires no event, so the editor learns of the text only through this
  // one.
  text?.dispatchEvent(new Event('input'))

  const sent = vi.spyOn(window, 'fetch').mockResolvedValue(new Response('{"bsuc":1}'))
  const show = async (isVisible: boolean) => {
    data.off = !isVisible
    for (const control of controls.list) setVisible(control, isVisible)
    await nextTick()
  }
  await show(false)
  // A text area that is gone passes as well as one that is invisible. What counts is that saving
  // still sends the text and that it is back once the block is shown.
  expect(area()?.checkVisibility()).not.toBe(true)
  expect(await docrefs.contract?.saveDocument()).toBe(true)
  const { body } = sent.mock.lastCall?.[1] ?? {}
  expect(await ((body as FormData).get('docfile') as File).text()).toBe('第一条')
  await show(true)
  expect(area()?.value).toBe('第一条')
})
