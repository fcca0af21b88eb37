// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { createApp, h, nextTick, reactive } from 'vue'
import { markValue, TemplateView } from '.'

// The page of these tests is too simple for the real one.
vi.mock('../markup', () => ({ styledMarkup: (text: string) => `cleaned ${text}` }))

/**
 * Mounts the template and waits for `ready` or `fault`, so that a test can look at the page at
 * once. `fault` is undefined when the template was drawn; `scope` is the reactive object, in which
 * what the template writes shows.
 */
async function draw(text: string, names: object) {
  const page = document.createElement('div')
  const scope = reactive(names)
  const fault = await new Promise((resolve) => {
    createApp(() =>
      h(TemplateView, { text, scope, onReady: () => resolve(undefined), onFault: resolve }),
    ).mount(page)
  })
  return { page, scope, fault }
}

// Markup in a value is escaped where it is shown as text, and braces in it aren't run. Within
// quotes the value becomes part of the string, so that '第7行' has a length of 3. `name` draws
// nothing, although a window has one, because it is looked up in the scope.
test.each([
  ['共{v}件', 7, '共7件'],
  ['{{ {v} > 5 ? "多" : "少" }}', 7, '多'],
  ["{{ '{v}' === '7' }} {{ '第{v}行'.length }}", 7, 'true 3'],
  ['<i title="第{v}行" :tabindex="{v} + 1"></i>', 7, '<i title="第7行" tabindex="8"></i>'],
  ['<b v-if="{v}">{v}</b>', '<img src=x onerror=alert(1)>', '<b>&lt;img src=x onerror=alert(1)&gt;</b>'],
  ['{v}', '{{ constructor.constructor("return 1")() }}', '{{ constructor.constructor("return 1")() }}'],
  ['<i v-html="v"></i>', '<b>甲</b>', '<i>cleaned <b>甲</b></i>'],
  ['{{ missing }}{{ name }}{{ Math.max(1, 2) }}', '', '2'],
])('%s with %j draws %s', async (text, v, expected) => {
  const { page } = await draw(markValue(text), { v })
  expect(page.querySelector('span')?.innerHTML).toBe(expected)
})

// The nearest box gets the mark, past a `b` or a `template`; with none around, it is the `span`
// that the compiler wraps about the text. A placed element holds its own markup, and inside a
// control the search starts anew.
test.each([
  ['<i v-html="v"></i>', 'span'],
  ['<div><p><b><template v-if="v"><i v-html="v"></i></template></b></p></div>', 'p'],
  ['<div><i style="position: absolute" v-html="v"></i></div>', 'i'],
  ['<div><el-tag><span v-html="v"></span></el-tag></div>', '.el-tag span span'],
])(
  'the box around markup holds it: %s',
  async (text, box) => {
    const { page } = await draw(text, { v: '甲' })
    expect([...page.querySelectorAll('[data-markup]')]).toEqual([page.querySelector(box)])
  },
  60_000,
)

test('a template follows its scope and writes into it', async () => {
  const { page, scope } = await draw(
    '<input v-model="row.name"><button @click="count++">{{ count }}</button>',
    {
      row: { name: '甲' },
      count: 1,
    },
  )
  const [input, button] = [page.querySelector('input'), page.querySelector('button')]
  if (!input || !button) throw new Error('Nothing was drawn')
  input.value = '乙'
  input.dispatchEvent(new Event('input'))
  button.click()
  // The scope has changed by now, but Vue draws the new count in the next tick.
  await nextTick()
  expect(scope).toEqual({ row: { name: '乙' }, count: 2 })
  expect(button.textContent).toBe('2')
})

test('the controls of the kit are known by their tags', async () => {
  const { page } = await draw('<el-tag type="success">{{ state }}</el-tag>', { state: '完成' })
  expect(page.querySelector('.el-tag--success')?.textContent).toBe('完成')
})

test("the controls of the kit speak the page's language", async () => {
  await import('../chinese')
  // Months count from 0, so 2 is March.
  const { page } = await draw('<el-calendar :model-value="day" />', { day: new Date(2024, 2, 5) })
  expect(page.querySelector('.el-calendar__title')?.textContent).toMatch(/2024 *年 *3 *月/)
})

test('stored words mean to the controls of the kit what they mean in descriptors', async () => {
  const { page } = await draw(
    `<el-date-picker v-model="day" format="yyyy-MM-dd" value-format="yyyy-MM-dd" />
    <el-date-picker v-model="day" type="week" :format="'yyyy 第 WW 周'" value-format="yyyy-MM-dd" />
    <el-button class="own" icon="el-icon-edit" size="mini" />`,
    { day: '2024-03-05' },
  )
  // 5 March 2024 lies in ISO week 10, which runs from the 4th to the 10th.
  expect([...page.querySelectorAll('input')].map(({ value }) => value)).toEqual([
    '2024-03-05',
    '2024 第 10 周',
  ])
  expect(page.querySelector('.own.el-button--small i.el-icon-edit')).not.toBeNull()
})

test('the controls of the kit write only what the user does', async () => {
  const { page, scope } = await draw('<el-rate v-model="stars" /><el-switch v-model="isOn" />', {
    stars: null,
    isOn: null,
  })
  // Both controls answer an empty value with one of their own during setup. `kitProps` drops these
  // updates but lets the click below through, as no component is being set up then.
  expect(scope).toEqual({ stars: null, isOn: null })
  page.querySelector<HTMLElement>('.el-switch')?.click()
  expect(scope).toEqual({ stars: null, isOn: true })
})

test('what is no template is told, and draws nothing', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const { page, fault } = await draw('{{ a b }}', {})
  // The compiler's own complaint is merely a warning; this error comes from `new Function`, which
  // can't read `a b`.
  expect(fault).toBeInstanceOf(SyntaxError)
  expect(page.textContent).toBe('')
})
