// Opening, selecting and editing on the canvas, with few controls and with many.
import type { Page } from 'playwright-core'
import type { TestServer } from '../harness'
import { serveDesign } from '../own-design'
import { asDesigner, textField, threeInARow } from './designer'
import { note } from './figures'
import { timeAct, timeStart } from './stopwatch'

const rounds = 7

export async function designForms(server: TestServer): Promise<void> {
  await asDesigner(server, async (page) => {
    for (const count of [10, 300]) await design(page, server, count)
  })
}

async function design(page: Page, server: TestServer, count: number): Promise<void> {
  const texts = Array.from({ length: count }, (_, place) => textField(place))
  await serveDesign(page, { form: {}, list: threeInARow(texts) })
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
