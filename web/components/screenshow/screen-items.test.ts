// @vitest-environment happy-dom
import '@/lib/test-page'
import { afterEach, expect, test, vi } from 'vitest'
import { h, nextTick, reactive, type SetupContext } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { FormItem } from '@/components/formitem'
import { show } from '@/components/formitem/item/testing'
import { createHost, type Host } from '@/components/host'
import { screenPicture } from '@/components/screencontrol/picture'
import { toast } from '@/lib/messages'
import { screenRenderers } from './screen-renderers'

// Without a factory every export becomes a mock, so the last toast test can count calls to
// `toast.warning`.
vi.mock('@/lib/messages')
vi.mock('@/kit/decorations/BorderBox.vue', () => ({
  default: (_props: object, { slots }: SetupContext) => h('section', slots.default?.()),
}))

// The mocked toast is shared by all tests here, and one of them expects exactly one call.
afterEach(() => {
  vi.clearAllMocks()
})

/**
 * `given` is assigned after the spy, so a test may bring its own `valueChanged` as well as its
 * data.
 */
function draw(config: ControlDescriptor, given: Partial<Host> = {}) {
  const host = createHost({ features: [] })
  Object.assign(host, { valueChanged: vi.fn() }, given)
  return { host, page: show(host, FormItem, { config }, screenRenderers) }
}

/**
 * The second month holds markup: read as HTML, its `textContent` would lose the tags, so the
 * expected texts prove that it is shown as plain text.
 */
const months = [
  { month: '一月', sum: 3 },
  { month: '<i>二月</i>', sum: 4 },
]

// A list gives its first row, so `sum` is 3 and the formatter makes 共3万; a single record is read
// directly; a missing data set leaves the formatter with an empty value, hence a bare %.
test.each<[object, string]>([
  [{ text: '总额' }, '总额'],
  [{ isbind: 1, datasource: 'months', field: 'sum', formatter: '共{value}万' }, '共3万'],
  [{ isbind: true, datasource: 'one', field: 'month' }, '<i>二月</i>'],
  [{ isbind: true, datasource: 'gone', field: 'month', formatter: '{value}%' }, '%'],
])('a label with %j reads %s', async (settings, expected) => {
  const { page } = draw({ type: 'label', ...settings }, { remotedata: { months, one: months[1] } })
  await vi.waitFor(() => expect(page.textContent).toBe(expected))
})

test('a card with a data set stands once for each row, and a click gets the row', async () => {
  // Neither label nor image names a data set: `isbindparent` has them read the row that their card
  // is drawn for.
  const label = { type: 'label', key: 'l', isbindparent: true, field: 'month', formatter: '[{value}]' }
  const image = {
    type: 'image',
    key: 'i',
    isbindparent: true,
    urlfield: 'month',
    clickevent: '_this.form.data.hit = para.data.sum',
  }
  const card = { type: 'card', key: 'c', datasource: 'months', cols: [label, image] }
  const { host, page } = draw(card, { remotedata: { months } })
  await vi.waitFor(() => expect(page.textContent).toBe('[一月][<i>二月</i>]'))
  // The second image belongs to the second row, so the script must store 4; a click that got the
  // first row would store 3.
  page.querySelectorAll<HTMLElement>('img')[1]?.click()
  await vi.waitFor(() => expect(host.data.hit).toBe(4))
})

test('a border measures again without building anew what it holds', async () => {
  const label = reactive({ type: 'label', key: 'l', text: 'a' })
  const config = reactive<ControlDescriptor>({ type: 'border', key: 'b', bordertype: 1, cols: [label] })
  const { page } = draw(config)
  await vi.waitFor(() => expect(page.textContent).toBe('a'))
  const element = page.querySelector('.text')
  // A new flag may redraw the border but must keep the same label element, which the identity
  // check with `toBe` proves.
  config.flag = 'again'
  await nextTick()
  expect(page.querySelector('.text')).toBe(element)

  // Another border type, unlike a new flag, takes the old content off the page: one tick later no
  // text is there.
  config.bordertype = 14
  await nextTick()
  expect(page.textContent).toBe('')
})

test('an input without a field is told to whoever opens the screen', async () => {
  draw({ type: 'text', name: '单价' })
  await vi.waitFor(() => expect(toast.warning).toHaveBeenCalledExactlyOnceWith('控件[单价]未绑定数据源字段'))
})

// A name with a folder and a bare name lead to different directories, a full address stays as it
// is, and a space becomes %20 while slashes remain.
test.each([
  ['partbg/pg 3.png', 'zolva/img/screenimg/partbg/pg%203.png'],
  ['logo.png', 'zolva/assets/img/logo.png'],
  ['https://a.cn/icon/b.png', 'https://a.cn/icon/b.png'],
  ['', ''],
])('the picture %s is loaded from %s', (name, expected) => {
  expect(screenPicture(name).endsWith(expected)).toBe(true)
})
