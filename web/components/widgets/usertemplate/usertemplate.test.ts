// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick, reactive, shallowReactive } from 'vue'
import { callOperation } from '@/lib/request/operation'
import { toasts } from '@/lib/testing'
import type { Row } from '@/components/host'
import { formHost, show, showNext } from '@/components/host/testing'
import { UserComponent } from '@/components/widgets/usercomponent'
import UserTemplate from './UserTemplate.vue'

vi.mock('@/lib/messages')
// Only the call to the server is faked. The rest of the module stays real, so that a refusal is
// turned into an error as in the running page.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))
beforeEach(() => void vi.clearAllMocks())

const told = () => toasts().map(([, text]) => String(text))

/**
 * The record is a reactive copy, and the test gets it back: what it writes there later reaches the
 * template and its watchers.
 */
function drawTemplate(options: object, formdata: Row = {}) {
  const host = formHost()
  const record: Row = reactive({ ...formdata })
  const page = show(host, UserTemplate, { config: { name: 't', options }, formdata: record })
  return { host, record, page }
}

test('a template has its data, the record, methods, watchers and its moments', async () => {
  // The data's own `formdata: 1` must give way to the record given from outside. The method
  // without a name is dropped before it is compiled, so nothing is told of it.
  const { host, record, page } = drawTemplate(
    {
      temp: '<b ref="mark">{{ greet(formdata.name) }} {{ seen }} {{ form.basenode }}</b>',
      data: "{ seen: '', formdata: 1, word: '你好' }",
      methods: [
        {
          type: 'method',
          funname: 'greet',
          para: 'name, end',
          body: "return this.word + name + (end || '!')",
        },
        { type: 'method', funname: '', body: 'not a script' },
        { type: 'method', funname: 'broken', body: 'let a = ;' },
        { type: 'watch', funname: 'formdata.name', body: "this.seen = newvalue + '→' + oldvalue" },
        { type: 'watch', funname: 'formdata.code', body: 'missing()' },
      ],
      created: { body: "this.word = '您好'" },
      mounted: { body: '_this.text = this.$refs.mark.tagName + this.$el.tagName' },
    },
    { name: '甲', code: 1 },
  )
  // The mounted script writes to `_this` and the text turns up in `inner`, so for a template
  // `_this` is the component itself.
  await vi.waitFor(() => expect(host.usertmpobj.t?.inner).toMatchObject({ text: 'BSPAN' }))
  // The greeting is already the one that `created` set. `seen` is still empty, hence the two
  // spaces, as watchers don't run for the first value.
  expect(page.textContent).toBe('您好甲!  1')
  record.name = '乙'
  record.code = 2
  await nextTick()
  // A watcher finds the new value in `oldvalue`, so `newvalue + '→' + oldvalue` reads 甲→乙.
  expect(page.textContent).toBe('您好乙! 甲→乙 1')
  // The broken method is told while the component is set up, the watcher's error only once `code`
  // has changed. Neither keeps the rest from being drawn.
  expect(told()).toEqual([
    expect.stringMatching(/^自定义组件方法\[broken]错误SyntaxError/),
    '自定义组件监听方法[formdata.code]错误ReferenceError: missing is not defined',
  ])
})

test.each([
  ['{{ a b }}', /Unexpected|missing/],
  ['<i v-for="one in [1]" v-if="one">x</i>', /v-if 先于 v-for 执行，读不到 one/],
  ['<i v-for="one">x</i>', /v-for 应写作/],
  ['{{ nothing.name }}', /reading 'name'/],
])('the template %s says in its place why it is not drawn', async (temp, reason) => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { page } = drawTemplate({ temp })
  await vi.waitFor(() => expect(page.textContent).toMatch(/^自定义组件\[t]模板错误:/))
  expect(page.textContent).toMatch(reason)
})

test('a template may edit a schedule, which its scripts find drawn', async () => {
  // Its first load takes long on a busy machine.
  await import('@/components/TaskPlansCron/CronEditor.vue')
  // The mounted script calls the editor through `$refs` at once, which fails unless the editor is
  // drawn by then.
  const { host, page } = drawTemplate(
    {
      temp: '<Cron ref="plan" :expression="formdata.plan" disable="1" @CronChange="take" /> {{ told }}',
      data: "{ told: '' }",
      methods: [{ type: 'method', funname: 'take', para: 'text', body: 'this.told = text' }],
      mounted: { body: 'this.seen = this.$refs.plan.getValue() + this.$refs.plan.data1.day.cronEvery' },
    },
    { plan: '0 0 12 L * ? *' },
  )
  await vi.waitFor(() => expect(host.usertmpobj.t?.inner).toMatchObject({ seen: '0 0 12 L * ? *6' }))
  // `{{ told }}` comes last in the template, so this ending shows that the editor's event has
  // reached `take`.
  expect(page.textContent).toMatch(/0 0 12 L \* \? \*$/)
  expect(page.querySelector('fieldset')?.disabled).toBe(true)
})

// A sum and a function are no plain record, so the text is run as an expression instead, and the
// template can call what it gives.
test('data may be an expression', async () => {
  const { page } = drawTemplate({
    temp: '{{ next }} {{ twice(2) }}',
    data: '{ next: 1 + 1, twice: (n) => n * 2 }',
  })
  await vi.waitFor(() => expect(page.textContent).toBe('2 4'))
})

// Vue looks at `v-if` before `v-for`, so the first drawing reads `one` of an undefined `order` and
// throws. Setting `order` on the reactive record has to replace the message with the list.
test('a template that lacked its data is drawn when that comes', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { page, record } = drawTemplate({
    temp: '<i v-for="one in formdata.order.lines" v-if="formdata.order.one">{{ one }}</i>',
  })
  await vi.waitFor(() => expect(page.textContent).toContain('模板错误'))
  record.order = { one: true, lines: ['甲', '乙'] }
  await vi.waitFor(() => expect(page.textContent).toBe('甲乙'))
})

/**
 * The reset also drops a reply that an earlier test has set, which clearing the calls would leave
 * in place.
 */
async function drawShared(reply: object, props: object = {}) {
  vi.mocked(callOperation).mockReset().mockResolvedValue(reply)
  const host = formHost()
  const config = { name: 'c', title: '概况', formid: 'sum' }
  const page = show(host, UserComponent, { config, formdata: reactive({ a: 1 }), ...props })
  await nextTick()
  return { host, page }
}

test('a shared component is drawn as the server has it', async () => {
  const content = {
    html: '{{ double }}',
    cssname: 'box',
    compcss: '.box > b { color: red }',
    methods: [{ type: 'compute', funname: 'double', body: 'return this.formdata.a * 2' }],
    mounted: 'this.formdata.a = _this.getStr(_this.myconfig.cssname).length',
  }
  const { host, page } = await drawShared({ bsuc: 1, result: { ccontent: JSON.stringify(content) } })
  expect(vi.mocked(callOperation).mock.lastCall).toEqual(['sysrun_getusertmp', { key: 'sum' }])
  // `mounted` sets `a` to the length of 'box', 3, and the computed value follows from 2 to 6.
  await vi.waitFor(() => expect(page.querySelector('.box > span')?.textContent).toBe('6'))
  expect(page.querySelector('style')?.textContent).toBe(content.compcss)
  expect(host.comprefs.c).toMatchObject({ double: 6 })
})

test('it follows the row of its place, and keeps what its user did while that is the same one', async () => {
  const content = { html: '{{ formdata.city }} {{ clicks }}', data: '{ clicks: 0 }' }
  vi.mocked(callOperation).mockResolvedValue({ bsuc: 1, result: { ccontent: JSON.stringify(content) } })
  const host = formHost()
  // Shallow, so that a new `formdata` is noticed as a changed prop while the row in it stays a
  // plain object.
  const props = shallowReactive({
    config: { name: 'c', formid: 'row' },
    formdata: { city: '甲', guid: 'g' } as Row,
  })
  const page = show(host, UserComponent, props)
  await vi.waitFor(() => expect(page.textContent).toBe('甲 0'))
  Object.assign(host.comprefs.c as object, { clicks: 1 })
  // Another object, and without the `guid`, but still the same row to the component: the clicks
  // stay.
  props.formdata = { city: '甲' }
  await nextTick()
  expect(page.textContent).toBe('甲 1')
  props.formdata = { city: '乙' }
  await vi.waitFor(() => expect(page.textContent).toBe('乙 0'))
  Object.assign(host.comprefs.c as object, { clicks: 1 })
  // The host moves on before the prop does. The new row is then the host's own record, and the
  // clicks stay although the city differs; in the other order it would count as another row.
  showNext(host, { data: { ...host.data, city: '丙' } })
  props.formdata = host.data
  await vi.waitFor(() => expect(page.textContent).toBe('丙 1'))
})

// The first reply is accepted but holds no definition, so the message is made here with the id.
// The second is refused, and the server's own words are shown.
test.each([
  [{ bsuc: 1, result: null }, '自定义组件[sum]未定义'],
  [{ bsuc: 0, msg: '没有权限' }, '没有权限'],
])('%j is told and leaves the box empty', async (reply, text) => {
  const { page } = await drawShared(reply)
  await vi.waitFor(() => expect(toasts().at(-1)).toEqual(['warning', text]))
  expect(page.textContent).toBe('')
})

test('the designer shows a place for it and asks for nothing', async () => {
  const { page } = await drawShared({}, { bdev: true })
  expect(page.textContent).toBe('自定义组件：概况')
  // A tick has passed since mounting, so a request made while the component was set up would show
  // here.
  expect(callOperation).not.toHaveBeenCalled()
})

// Each script keeps the record in its own way: from `formdata`, from the form, or as a property of
// the component. A later write through any of them must reach the record that the page has by
// then.
test.each([
  'const d = this.formdata; this.pick = (city) => { d.city = city }',
  'const d = this.form.data; this.pick = (city) => { d.city = city }',
  'this.kept = this.formdata; this.pick = (city) => { this.kept.city = city }',
])('what a template has kept of the record is that of the page: %s', async (body) => {
  const host = formHost()
  const config = { name: 't', options: { temp: '{{ formdata.city }}', mounted: { body } } }
  const props = shallowReactive({ config, formdata: host.data })
  const page = show(host, UserTemplate, props)
  const scope = () => (host.usertmpobj.t as { inner: { pick?: (city: string) => void } } | undefined)?.inner
  // The script must have taken hold of the first record before the next one comes, or the test
  // would prove nothing.
  await vi.waitUntil(() => scope()?.pick)
  showNext(host)
  props.formdata = host.data
  await nextTick()
  scope()?.pick?.('乙')
  await vi.waitFor(() => expect([host.data.city, page.textContent]).toEqual(['乙', '乙']))
})
