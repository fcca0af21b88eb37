// @vitest-environment happy-dom
// @vitest-environment-options { "settings": { "fetch": { "disableSameOriginPolicy": true } } }
import { appendFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { dataSetsAt } from './catalogue/data-sets'
import { catalogues, dropAll } from './catalogue/designers'
import { openCases, type Case } from './catalogue/pages'
import { bind, changesOf, picture } from './catalogue/settings'
import { randomFrom } from './entries/walker'
import { prepareWalks } from './walks'
import { addWidgets } from './widgets/page'
import { WidgetWalker } from './widgets/walker'

/** For longer hunts: the seed, the pages, a file that gets each fault at once, and a type to be tried alone. */
const { WALK_SEED = '1', WALK_PAGES = '1', WALK_LOG, WALK_TYPE } = process.env

/**
 * One browser server serves the whole test, and `openAs` gives the first page whose context all
 * later pages share.
 */
const { server, openAs } = prepareWalks()

const isError = /错误|失败|异常|error|undefined|\bNaN/i

const pages = {
  form: '/show?formid=gallery&key=gallery-1',
  portal: '/pshow?formid=gallery',
  screen: '/scshow?formid=gallery',
}

test('widgets bear all that hands do', async () => {
  vi.spyOn(window, 'open').mockReturnValue(null)
  const first = await openAs('sheji', '/index')
  const context = first.context()
  const dataSets = await dataSetsAt(first, server.page('/formdesign?formid=gallery'))
  await first.close()
  await context.route(`**/${picture}`, (route) =>
    route.fulfill({ path: 'server/company/standard/photo.png' }),
  )
  // Reaches pages opened from here on. `first` came before this listener, which is no loss, as it
  // is closed already.
  context.on('page', (page) => void addWidgets(page))
  // Links of the sample data lead nowhere.
  await context.route(
    (address) => !address.pathname.startsWith('/zolva/go.htm'),
    (route) => (route.request().isNavigationRequest() ? route.fulfill({ status: 204 }) : route.fallback()),
  )
  // One source of numbers feeds both walkers below, so the same seed leads to the same choices as
  // long as the pages answer alike.
  const random = randomFrom(Number(WALK_SEED))
  const faults: string[] = []

  for (let count = 0; count < Number(WALK_PAGES); count++) {
    // This walker only picks and shuffles. Its page is closed by now, so nothing that asks the
    // page may be called on it.
    const guide = new WidgetWalker(first, random)
    const name = guide.pick(Object.keys(pages) as (keyof typeof pages)[])
    const { panel } = catalogues[name]
    const { designer, dropped } = dropAll(catalogues[name], dataSets)
    const cases = guide
      .shuffled(dropped.filter(({ type }) => !WALK_TYPE || type === WALK_TYPE))
      .slice(0, 12)
      .map((control) => {
        // Binding comes first, because the changes are worked out from the bound control. The
        // plain control is one of the choices and has no `changes`, hence the empty default
        // further down.
        bind(control, panel, designer)
        return guide.pick([{ control }, ...changesOf(control, panel, designer).changed])
      })
    const address = server.page(pages[name])
    const { page, logged } = await openCases(cases, {
      context,
      address,
      width: 1366,
      height: 800,
      settings: designer.controls.form,
      inRows: name === 'screen',
    })
    await page.waitForFunction('window.activehost')
    await page.evaluate('activehost.whenReady()')
    await page.waitForLoadState('networkidle')
    // What came up while the page was loading is dropped here and on the next line, so that faults
    // stem from the walk alone.
    logged.length = 0
    await page.evaluate(() => (window.told.length = 0))
    const walker = new WidgetWalker(page, random)
    const start = page.url()
    // Goes round the cases until twelve visits are made: with five cases the places are 0 to 4, 0
    // to 4, then 0 and 1. Without cases it ends at once.
    for (let visit = 0; visit < 12 && cases.length; visit++) {
      const index = visit % cases.length
      const { control, changes = '' } = cases[index] as Case
      await walker.use(index, `${name} ${control.type}`)
      // Menus and Back may lead to another page.
      if (page.url() !== start) break
      // What a design asks or reminds its users of is no error.
      const messages = (await page.evaluate(() => window.told.splice(0))).filter((text) => isError.test(text))
      // Both lists are emptied as they are read, so a message counts for one visit and isn't told
      // again at the next.
      const told = [...logged.splice(0).filter((text) => !text.includes('未设置')), ...messages]
      // Has to come before the faults are taken out below, since `tell` puts the messages among
      // them together with the latest acts.
      if (told.length) walker.tell(...told)
      for (const fault of walker.faults.splice(0)) {
        faults.push(fault)
        if (WALK_LOG) appendFileSync(WALK_LOG, `${fault}\n    ${changes}\n\n`)
      }
    }
    await page.close()
  }
  expect(faults.join('\n')).toBe('')
}, 3_600_000)
