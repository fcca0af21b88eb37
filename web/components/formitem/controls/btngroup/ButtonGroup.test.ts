// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import FormItem from '../../FormItem.vue'
import { formHost } from '@/components/host/testing'
import { show } from '../../item/testing'

// Hoisted above the imports by Vitest, so scripts that go wrong open no real message box.
vi.mock('@/lib/messages')

const run = 'this.form.data.done = "{name}"'
/**
 * What is passed in more comes last and wins, so a button can bring its own clickevent.
 */
const button = (name: string, more: object = {}) => ({
  type: 'button',
  key: name,
  name,
  text: name,
  clickevent: run.replace('{name}', name),
  ...more,
})

/**
 * Apart from a and b, each entry has its own reason to be left out: disabled, an unmet formula,
 * hidden on phones, a menu, or not visible.
 */
const cols = [
  button('a'),
  button('off', { disabled: true }),
  button('formula', { visibleformula: 'return this.form.data.all' }),
  button('desk', { mobilehidden: 1 }),
  button('b', {
    showbadge: true,
    badgefield: 'n',
    clickevent: 'const index1 = index\nthis.form.data.done = item.name + index1',
  }),
  {
    type: 'dropdownbtn',
    key: 'm',
    text: 'm',
    btns: [{ name: 'x', cmd: 'c' }],
    clickevent1: 'this.form.data.done = this.config.key + _this.config.text + item',
  },
  button('hidden', { visible: false }),
]

function draw(ismobile: boolean) {
  const host = formHost({ ismobile })
  const page = show(host, FormItem, { config: { type: 'btngroup', key: 'g', autowidth: 1, cols } })
  // Trimmed, because templates leave spaces around the text.
  const texts = (css: string) => [...page.querySelectorAll(css)].map((found) => found.textContent?.trim())
  const find = (text: string) =>
    [...page.querySelectorAll('button')].find((found) => found.textContent?.trim() === text)
  return { host, page, texts, find }
}

test('a group shows the buttons that can be pressed, a phone the first two and a list of the others', async () => {
  const desk = draw(false)
  expect(desk.texts('.group > .button')).toEqual(['a', 'desk', 'b'])
  // The formula returns this value, so the button should appear without a new drawing.
  desk.host.data.all = true
  await nextTick()
  expect(desk.texts('.group > .button')).toEqual(['a', 'formula', 'desk', 'b'])

  const phone = draw(true)
  // The phone drops desk, which makes b the second button and sends the menu m to the list.
  expect([phone.texts('.group > .button'), phone.texts('.list > .split')]).toEqual([['a', 'b'], ['m']])
})

test('buttons and menus run their scripts', async () => {
  const { host, page, find } = draw(false)
  host.data.n = 7
  await nextTick()
  // The badge is part of the button's text: 'b' followed by the 7 from field n.
  find('b7')?.click()
  // Scripts run asynchronously, hence the waiting. The index is 4, the place of b in cols, so
  // entries that aren't shown are counted too.
  await vi.waitFor(() => expect(host.data.done).toBe('b4'))
  page.querySelector<HTMLElement>('[aria-haspopup]')?.click()
  await nextTick()
  find('x')?.click()
  // The key m, the text m and the command c of the chosen entry.
  await vi.waitFor(() => expect(host.data.done).toBe('mmc'))
})
