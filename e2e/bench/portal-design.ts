// Selecting and dropping on the canvas of a portal page, with few widgets and with many, twelve of them charts.
import type { Page } from 'playwright-core'
import type { TestServer } from '../harness'
import { serveDesign } from '../own-design'
import { asDesigner, textField, threeInARow } from './designer'
import { median } from './figures'
import { timeAct } from './stopwatch'

const rounds = 9
const charts = 12

/**
 * Both sizes run one after the other in the same page. The last number of a line is the ratio of
 * the medians: 30 ms with 300 widgets and 12 ms with 10 give 2.50 times.
 */
export async function designPages(server: Pick<TestServer, 'page'>): Promise<void> {
  await asDesigner(server, async (page) => {
    const few = await design(page, server, 10)
    const many = await design(page, server, 300)
    for (const act of ['select', 'drop'] as const) {
      const [fast, slow] = [median(few[act]), median(many[act])]
      console.info(
        `${`${act} a widget of 300, milliseconds`.padEnd(46)}${slow.toFixed(1)}; of 10 ${fast.toFixed(1)}: ${(slow / fast).toFixed(2)} times`,
      )
    }
    console.info(`charts of ${charts} that this created anew: ${many.renewed}`)
  })
}

const chart = (place: number) => ({
  type: 'chart-bar',
  key: `chart${place}`,
  name: `chart${place}`,
  options: { height: 300, xfield: 'x', yaxis: [], seriesvalue: [] },
})

async function design(page: Page, server: Pick<TestServer, 'page'>, count: number) {
  // For 300 widgets, a chart comes at every place that leaves 9 when divided by 25: 9, 34 and so
  // on up to 284, twelve in all. For 10 the first condition fails and there are none. The first
  // nine places hold text fields in both sizes, and these are what the rounds work on.
  const widgets = Array.from({ length: count }, (_, place) =>
    count > 10 * charts && place % Math.floor(count / charts) === 9 ? chart(place) : textField(place),
  )
  await serveDesign(page, { form: {}, list: threeInARow(widgets) })
  // The same address alone would not load again.
  await page.goto('about:blank')
  await page.goto(server.page('/pdesign?formid=sales_board'))
  const canvas = page.getByRole('application', { name: '画布' })
  const wanted = count > 10 ? charts : 0
  await page.waitForFunction(
    `document.querySelectorAll('.canvas-item').length >= ${count} && document.querySelectorAll('.canvas-item canvas').length >= ${wanted}`,
    undefined,
    { timeout: 120_000 },
  )
  const before = await page.locator('.canvas-item').count()
  // A global of the page, read again after the last round. It holds the canvas elements
  // themselves, so a chart that was thrown away and drawn anew counts as another one. Loading the
  // page in between would lose it.
  await page.evaluate(`drawn = new Set(document.querySelectorAll('.canvas-item canvas'))`)

  const times = { select: [] as number[], drop: [] as number[] }
  // The false makes the stopwatch look in the page itself, not in the frame of a tab.
  const note = async (act: keyof typeof times, run: () => Promise<void>, end: string) =>
    times[act].push((await timeAct(page, run, { [act]: end }, 150, false))[act] ?? NaN)
  const entry = page.getByRole('tabpanel', { name: '工具箱' }).getByText('评分', { exact: true })
  for (let round = 0; round < rounds; round++) {
    // Nine rounds take nine different names, 0 to 8. A name still showing in the panel from an
    // earlier round would end the wait too soon.
    const name = `字段${round % 9}`
    const field = canvas.getByRole('group', { name, exact: true })
    await note(
      'select',
      () => field.first().locator('.label').click(),
      `[...document.querySelectorAll('[role=tabpanel] input')].some(({ value }) => value === '${name}')`,
    )
    // The clock starts anew at the release of the button, so hovering and moving are not in the
    // figure. Dropped widgets stay: with 300 at first, round 2 has to reach 303.
    await note(
      'drop',
      async () => {
        const place = await field.first().boundingBox()
        if (!place) throw new Error('There is nowhere to drop it')
        await entry.hover()
        await page.mouse.down()
        await page.mouse.move(place.x + 40, place.y + 30, { steps: 5 })
        await page.mouse.move(place.x + 40, place.y + 4, { steps: 3 })
        await page.mouse.up()
      },
      `document.querySelectorAll('.canvas-item').length > ${before + round}`,
    )
  }
  const renewed = await page.evaluate<number>(
    `[...document.querySelectorAll('.canvas-item canvas')].filter((canvas) => !drawn.has(canvas)).length`,
  )
  // The context outlives this call, and the next one serves a design of another size.
  await page.context().unroute(/getdesignmodel/)
  return { ...times, renewed }
}
