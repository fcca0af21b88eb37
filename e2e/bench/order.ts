// Typing in an order of 50 lines, and saving it.
import type { Page } from 'playwright-core'
import { note } from './figures'
import { timeAct } from './stopwatch'
import { closeTab, front, isFree, openList, openOrder, rows, shows } from './tabs'

/**
 * Opens the list and one order in it, then edits and saves that same order seven times. Every
 * round ends with the order at rest in browse state, which the next round's click needs in order
 * to begin editing again.
 */
export async function workOnOrder(page: Page): Promise<void> {
  await openList(page, 'order list', 'warm')
  await openOrder(page, 'warm')
  const button = (name: string) => front(page).getByRole('button', { name, exact: true })
  for (let round = 1; round <= 7; round++) {
    await button('修改').click()
    await front(page).getByRole('textbox', { name: '联系人', exact: true }).click()
    await type(page, 'type in a head field', `ab${round}`)

    await front(page).locator(`[aria-label=订单明细] ${rows} td:nth-child(7)`).first().click()
    await front(page).locator('.editor input').waitFor()
    // The digit of the round makes the entry new: round 3 types 103 over the 102 of round 2. Were
    // it the same, the sums would stay as they are and the wait below would run out.
    await type(page, 'type in a cell', `10${round}`)
    const total = `${shows('.order-summary')}.textContent`
    const before = JSON.stringify(await front(page).locator('.order-summary').textContent())
    const leave = () => page.keyboard.press('Enter')
    note(await timeAct(page, leave, { 'leave the cell: sums painted': `${total} !== ${before}` }))

    // The record has been read again by then.
    const isSaved = `window.activehost.vostate === 'browse' && !window.activehost.outdated && ${isFree}`
    // A form takes no second save within half a second.
    note(await timeAct(page, () => button('保存').click(), { 'save order: at rest': isSaved }, 400))
  }
  // One for each of the two tabs opened above.
  await closeTab(page)
  await closeTab(page)
}

/** Types over what the field in focus holds. */
async function type(page: Page, name: string, text: string): Promise<void> {
  // With all selected, the first key replaces the old value, so for ab3 the field must read a,
  // then ab, then ab3. Each key gives a figure of its own.
  await page.keyboard.press('Control+A')
  for (let length = 1; length <= text.length; length++) {
    const isTyped = `document.activeElement.value === '${text.slice(0, length)}'`
    note(await timeAct(page, () => page.keyboard.press(text.charAt(length - 1)), { [name]: isTyped }, 30))
  }
}
