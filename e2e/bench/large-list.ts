// Sorting and scrolling the list of 100,000 rows, which the server hands out by page.
import type { Page } from 'playwright-core'
import { note } from './figures'
import { timeAct } from './stopwatch'
import { closeTab, front, openList, rows } from './tabs'

const sorted = ['类型', '商品名称', '仓库', '数量', '单价', '经办人', '金额']

export async function workOnLargeList(page: Page): Promise<void> {
  await openList(page, 'large list', 'warm')
  const list = front(page)
  const button = (name: string) => list.getByRole('button', { name, exact: true })

  /** Until other records are painted. Their running numbers change before the server has answered. */
  async function change(name: string, act: () => Promise<void>, pause?: number): Promise<void> {
    const cells = `${rows} td:nth-child(2)`
    const before = JSON.stringify((await list.locator(cells).allTextContents()).join())
    const codes = `[...document.querySelectorAll('${cells}')].map((cell) => cell.textContent).join()`
    const isOther = `!['', ${before}].includes(${codes})`
    note(await timeAct(page, act, { [name]: isOther }, pause))
  }

  for (const column of sorted) {
    // Up, down, and off again: otherwise the next column would only sort what is equal in this one.
    for (let turn = 0; turn < 3; turn++) await change('sort large list', () => button(column).click())
  }
  for (let round = 0; round < 9; round++)
    await change('next page of large list', () => button('下一页').click())

  await list.getByRole('combobox', { name: '每页行数' }).selectOption('250')
  // With the header and the sums.
  await list.locator('[aria-rowcount="252"]').waitFor()
  await list.locator('.scroller').hover()
  for (let round = 0; round < 15; round++) {
    await change('scroll large list by a screen', () => page.mouse.wheel(0, 450), 50)
  }
  await closeTab(page)
}
