// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import type { ControlDescriptor } from '@common/design'
import FormItem from '../../FormItem.vue'
import { formHost } from '@/components/host/testing'
import { show } from '../../item/testing'

vi.mock('@/lib/messages')
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  // Each operation succeeds and finds nothing, so no test needs a server; the rest of the module
  // stays real.
  callOperation: () => Promise.resolve({ bsuc: true, result: [] }),
}))

const quantity = { type: 'text', key: 'q', field: 'q', title: '数量' }

/**
 * The host holds 120 rows, from 行0 to 行119. `texts` queries the page at each call, so it can be
 * used again after a change.
 */
function draw(config: ControlDescriptor, members: Parameters<typeof formHost>[0] = {}) {
  const host = formHost(members)
  host.remotedata.rows = Array.from({ length: 120 }, (_, index) => ({ name: `行${index}`, q: index }))
  const page = show(host, FormItem, { config: { type: 'card', key: 'c', name: 'c', ...config } })
  const texts = (css: string) => [...page.querySelectorAll(css)].map((found) => found.textContent?.trim())
  return { host, page, texts }
}

const bound = { databind: 1, datasource: 'rows', titlefield: 'name', cols: [quantity] }

test('rows are shown page by page, the last page that exists when rows go, and the first of another record', async () => {
  const { host, page, texts } = draw({ ...bound })
  const toLastPage = () => {
    // The button before the last one in the pager leads to the last page.
    page.querySelector<HTMLElement>('nav button:nth-last-of-type(2)')?.click()
    return nextTick()
  }
  // Without a `pagesize` in the design, a page holds 50 cards.
  expect(texts('.card')).toHaveLength(50)
  await toLastPage()
  // Another key means another record, which starts on its first page again.
  host.data.keyid = 'B'
  await nextTick()
  expect(texts('.title')[0]).toBe('行0')
  await toLastPage()
  // The third page holds what is left of 120 rows after two pages of 50.
  expect([texts('.card').length, texts('.title')[0]]).toEqual([20, '行100'])
  // With 60 rows there is no third page any more, so the second one is shown, with 行50 to 行59.
  host.remotedata.rows = (host.remotedata.rows as object[]).slice(0, 60)
  await nextTick()
  expect([texts('.card').length, texts('.title')[0]]).toEqual([10, '行50'])
  // Fifty rows fit on one page, and the pager goes away.
  host.remotedata.rows = (host.remotedata.rows as object[]).slice(0, 50)
  await nextTick()
  expect([texts('.card').length, page.querySelector('nav')]).toEqual([50, null])
})

test('a change in a row is marked for the next save and reaches the script of the card', async () => {
  const { host, page, texts } = draw(
    {
      ...bound,
      cardDataBind: 'config.title += _this.config.name + rowdata.q',
      cardValueChanged: 'row.changed = field + value + _this.config.name + (this === _this.form)',
    },
    { bodyitems: { rows: { type: 'datamodel', dscode: 'rows', items: {} } } },
  )
  await nextTick()
  // The binding script adds the card's name and the row's quantity to the title: 数量 + c + 0.
  expect(texts('label').slice(0, 2)).toEqual(['数量c0', '数量c1'])
  // There is one input in each card, so this is the one of the second row.
  const input = page.querySelectorAll('input')[1]
  if (!input) throw new Error('There is no input')
  input.value = '7'
  input.dispatchEvent(new Event('input', { bubbles: true }))
  input.dispatchEvent(new Event('change', { bubbles: true }))
  const rows = host.remotedata.rows as object[]
  // The script joins field, value, card name and the comparison of `this` with the form: q + 7 + c
  // + true. It is asynchronous, hence the waiting.
  await vi.waitFor(() => expect(rows[1]).toMatchObject({ q: '7', changed: 'q7ctrue', sys_zolvaflag: '1' }))
  // The row that nobody touched gets neither the mark nor anything from the script.
  expect(rows[0]).toEqual({ name: '行0', q: 0 })
})

test('a refresh leaves the cards of a list as they are, and takes over what has changed', async () => {
  const list = { type: 'datalist', dscode: 'rows', items: {}, identity: 'id' } as const
  const { host, page, texts } = draw({ ...bound }, { bodyitems: { rows: list } })
  // Name and quantity depend on the number of rows, so each load brings new contents under the
  // same ids.
  const rowsNow = (...ids: string[]) => ids.map((id) => ({ id, name: `${id}${ids.length}`, q: ids.length }))
  const load = async (...ids: string[]) => {
    host.data.rows = host.remotedata.rows = rowsNow(...ids)
    await nextTick()
  }
  // The id `b` comes twice here, and the list has to bear it.
  await load('a', 'b', 'b')
  const inputOf = (place: number) => page.querySelectorAll('input')[place]
  const [first, second] = [inputOf(0), inputOf(1)]
  await load('b', 'a')
  // The inputs have changed places along with their rows, as the same elements, and show the new
  // quantity 2.
  expect([inputOf(1) === first, inputOf(0) === second, first?.value]).toEqual([true, true, '2'])
  expect(texts('.title')).toEqual(['b2', 'a2'])
})

test('a closed card opens', async () => {
  const { page } = draw({ title: '更多', bcollapse: 1, collapsed: 1, cols: [quantity] })
  // The contents of a closed card are not on the page at all.
  expect(page.querySelector('input')).toBeNull()
  page.querySelector<HTMLElement>('[aria-expanded=false]')?.click()
  await nextTick()
  expect(page.querySelector('input')).not.toBeNull()
})

test('links in the head have the colour of their type', () => {
  const look = (btntype?: string) => {
    const { page } = draw({ title: '客户', btnshap: 'link', btntype, btns: [{ name: 'a', label: '更多' }] })
    return [...(page.querySelector('header button')?.classList ?? [])].filter((name) =>
      name.startsWith('el-button--'),
    )
  }
  // Without a type, a link falls back to the accent colour.
  expect([look('danger')[0], look()[0]]).toEqual(['el-button--danger', 'el-button--primary'])
})
