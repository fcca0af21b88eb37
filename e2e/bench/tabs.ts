// The way through the main frame and its tabs, and how to tell that a page in them is there.
import type { FrameLocator, Page } from 'playwright-core'
import { timeAct, type Times } from './stopwatch'

export const rows = 'tbody tr:not(.gap)'
export const shows = (selector: string) => `document.querySelector(${JSON.stringify(selector)})`
/** Nothing lies over the page and takes its clicks. */
export const isFree = `!${shows('.el-loading-mask')}`

export const front = (page: Page): FrameLocator => page.frameLocator('iframe.page:not(.hidden)')

/** People look at a page before they open the next. */
export const lookAround = (page: Page) => page.waitForTimeout(1500)

export const closeTab = (page: Page) => page.getByRole('tab', { selected: true }).press('Delete')

const lists = {
  'order list': ['order_list', '销售管理', '订单', '销售订单列表'],
  'large list': ['stock_list', '库存管理', '日常业务', '出入库流水'],
} as const

/** Opens a list from the menu. */
export async function openList(page: Page, list: keyof typeof lists, when: string): Promise<Times> {
  const entry = (name: string) => page.locator('aside').getByRole('button', { name, exact: true })
  const [form, module, group, name] = lists[list]
  for (const above of [module, group]) {
    if ((await entry(above).getAttribute('aria-expanded')) !== 'true') await entry(above).click()
  }
  const isThere = `window.activehost?.formid === '${form}' && ${shows(rows)} && ${isFree}`
  return timeAct(page, () => entry(name).click(), { [`open ${list}, ${when}`]: isThere })
}

/** Opens the newest order, which has 50 lines, from the order list. */
export function openOrder(page: Page, when: string): Promise<Times> {
  const lines = shows(`[aria-label=订单明细] [aria-rowcount="52"] ${rows}`)
  return timeAct(page, () => front(page).locator(`${rows} td:nth-child(3)`).first().dblclick(), {
    [`open order, ${when}: lines painted`]: lines,
    [`open order, ${when}: at rest`]: `${lines} && ${shows('.order-summary dd')} && ${isFree}`,
  })
}
