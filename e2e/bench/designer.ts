// What the measurements of the designers share: a browser of their user, and designs with many fields.
import type { Page } from 'playwright-core'
import { signIn, startProfile, type TestServer } from '../harness'
import { stopwatch } from './stopwatch'

/** The page closes when the work is over. */
export async function asDesigner(
  server: Pick<TestServer, 'page'>,
  work: (page: Page) => Promise<void>,
): Promise<void> {
  const browser = await startProfile()
  try {
    await browser.addInitScript({ content: stopwatch })
    const page = await browser.newPage()
    await page.goto(server.page('/login'))
    await signIn(page, 'sheji')
    await page.waitForURL(/#\/index$/)
    await work(page)
  } finally {
    await browser.close()
  }
}

export const textField = (place: number) => ({
  type: 'text',
  key: `text${place}`,
  name: `text${place}`,
  title: `字段${place}`,
  // Unbound ones would each complain in a form.
  field: `field${place}`,
  options: {},
})

export const threeInARow = (controls: object[]) =>
  Array.from({ length: Math.ceil(controls.length / 3) }, (_, row) => ({
    type: 'layout',
    key: `row${row}`,
    cols: controls.slice(3 * row, 3 * row + 3).map((control) => ({ span: 8, items: [control] })),
  }))
