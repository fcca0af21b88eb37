// Opening, selecting and editing on the canvas, with few controls and with many.
import type { Page } from 'playwright-core'
import { signIn, startProfile, type TestServer } from '../harness'
import { serveDesign } from '../own-design'
import { note } from './figures'
import { stopwatch, timeAct, timeStart } from './stopwatch'

const rounds = 7

export async function designForms(server: TestServer): Promise<void> {
  const browser = await startProfile()
  try {
    await browser.addInitScript({ content: stopwatch })
    const page = await browser.newPage()
    await page.goto(server.page('/login'))
    await signIn(page, 'sheji')
    await page.waitForURL(/#\/index$/)
    for (const count of [10, 300]) await design(page, server, count)
  } finally {
    await browser.close()
  }
}

async function design(page: Page, server: TestServer, count: number): Promise<void> {
  const texts = Array.from({ length: count }, (_, place) => ({
    type: 'text',
    key: `k${place}`,
    name: `text_${place}`,
    title: `字段${place}`,
    // Unbound ones would each complain in the form.
    field: `field${place}`,
    options: {},
  }))
  const rows = Array.from({ length: Math.ceil(count / 3) }, (_, row) => ({
    type: 'layout',
    key: `row${row}`,
    cols: texts.slice(3 * row, 3 * row + 3).map((text) => ({ span: 8, items: [text] })),
  }))
  await serveDesign(page, { form: {}, list: rows })
  const isDrawn = `document.querySelectorAll('.field input').length >= ${count}`
  for (let round = 0; round < rounds; round++) {
    for (const [what, route] of Object.entries({ form: '/show', canvas: '/formdesign' }))
      note(
        await timeStart(page, server.page(`${route}?formid=customer`), { [`${what} of ${count}`]: isDrawn }),
      )
  }

  const field = (name: string) =>
    page.getByRole('application').getByRole('group', { name, exact: true }).locator('.label')
  const title = page
    .getByRole('tabpanel', { name: '属性' })
    .getByRole('textbox', { name: '标题', exact: true })
  for (let round = 0; round < rounds; round++) {
    const name = `字段${round}`
    const isSelected = `[...document.querySelectorAll('[role=tabpanel] input')].some(({ value }) => value === '${name}')`
    note(
      await timeAct(page, () => field(name).click(), { [`select one of ${count}`]: isSelected }, 150, false),
    )
    await title.click()
    await page.keyboard.press('End')
    const isFollowed = `document.querySelector('[role=application]').textContent.includes('${name}a')`
    note(
      await timeAct(
        page,
        () => page.keyboard.press('a'),
        { [`edit one of ${count}`]: isFollowed },
        150,
        false,
      ),
    )
  }
  await page.context().unroute(/getdesignmodel/)
}
