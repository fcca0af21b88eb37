// @vitest-environment happy-dom
// @vitest-environment-options { "settings": { "fetch": { "disableSameOriginPolicy": true } } }
import type { Page } from 'playwright-core'
import { beforeAll, expect, test, vi } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import type { DataModelEntry } from '@common/wire/data-model'
import { dataSetsAt } from './catalogue/data-sets'
import { catalogues, dropAll } from './catalogue/designers'
import { bind, changesOf, picture } from './catalogue/settings'
import { serveDesign } from './own-design'
import { prepareWalks } from './walks'

const { server, openAs } = prepareWalks()

let page: Page
let dataSets: DataModelEntry[]

beforeAll(async () => {
  // This replaces `open` on the window of the test environment, where `dropAll`, `bind` and
  // `changesOf` run; the browser page has its own window and is not touched.
  vi.spyOn(window, 'open').mockReturnValue(null)
  page = await openAs('sheji', '/index')
  await page
    .context()
    .route(`**/${picture}`, (route) => route.fulfill({ path: 'server/company/standard/photo.png' }))
  dataSets = await dataSetsAt(page, server.page('/formdesign?formid=gallery'))
  await page.emulateMedia({ reducedMotion: 'reduce' })
})

/**
 * Only `space` must stand at the end; the others match anywhere in a name, so `labelWidth` counts
 * as a length too.
 */
const lengthNames = /height|width|size|top|left|right|bottom|gap|padding|margin|radius|space$/i
/** They count something else, or are words. */
const otherNames = /pagesize|maxsize|imgsize|^size1?$|weight/i

/** The same with units where there were none, and the other way round. */
function respelt(value: unknown, name = ''): unknown {
  // The entries of a list go by the name of the list, so texts under `padding` are still taken for
  // lengths.
  if (Array.isArray(value)) return value.map((entry) => respelt(entry, name))
  if (typeof value === 'object' && value !== null)
    return Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, respelt(entry, key)]))
  // `width: 120` becomes '120px' and '10px 20px' becomes '10 20'. '50%', '1.5' and 'auto' match
  // neither pattern and stay, as does `pageSize: 20`, which `otherNames` holds back.
  if (!lengthNames.test(name) || otherNames.test(name)) return value
  const text = String(value)
  if (/^\d+$/.test(text)) return `${text}px`
  return /^\d+px( \d+px)*$/.test(text) ? text.replaceAll('px', '') : value
}

/** The places of the pairs that are not drawn alike: in the sizes of what they hold, or on their canvases. */
const unlike = (total: number) =>
  page.evaluate((count) => {
    // All this runs in the browser, so it can use nothing from the test but `count`, which is
    // handed over.
    const drawn = (mark: string) =>
      [...document.querySelectorAll(`.${mark}, .${mark} *`)].map((element) => {
        const { padding, margin, fontSize } = getComputedStyle(element)
        const { width, height } = element.getBoundingClientRect()
        // Sizes can't tell what is painted on a canvas, so its pixels are compared as well. Other
        // elements give false here.
        const picture = element instanceof HTMLCanvasElement && element.toDataURL()
        return [element.tagName, Math.round(width), Math.round(height), padding, margin, fontSize, picture]
      })
    const places = Array.from({ length: count }, (_, index) => index)
    return places.filter((at) => JSON.stringify(drawn(`one-${at}`)) !== JSON.stringify(drawn(`other-${at}`)))
  }, total)

test.each([
  ['form', '/show?formid=gallery&key=gallery-1'],
  ['portal', '/pshow?formid=gallery'],
  ['screen', '/scshow?formid=gallery'],
] as const)('a %s takes lengths with and without their unit', async (name, route) => {
  const { panel } = catalogues[name]
  const { designer, dropped: all } = dropAll(catalogues[name], dataSets)
  // Each sign-in form draws another code for people to read.
  const dropped = all.filter(({ type }) => type !== 'login')
  // `bind` works on the control itself, and must do so before `changesOf` starts from it.
  for (const control of dropped) bind(control, panel, designer)
  const changed = dropped.flatMap((control) => changesOf(control, panel, designer).changed)
  const pairs = [...dropped, ...changed.map(({ control }) => control)]
    .map((control) => [control, respelt(control) as ControlDescriptor] as const)
    .filter((pair) => JSON.stringify(pair[0]) !== JSON.stringify(pair[1]))
  const list = pairs.flatMap((pair, index) =>
    pair.map((control, place) => {
      // The fourth pair gets `one-3` as it was and `other-3` respelt. `unlike` finds both by these
      // classes.
      const mark = `${place ? 'other' : 'one'}-${index}`
      const item = { ...control, key: mark, usercssname: mark }
      return name === 'screen' ? { type: 'layout', key: `row-${mark}`, cols: [{ items: [item] }] } : item
    }),
  )
  await serveDesign(page, { form: designer.controls.form as Record<string, unknown>, list })
  await page.setViewportSize({ width: 1366, height: 12_000 })
  await page.goto('about:blank')
  await page.goto(server.page(route))
  // Attached is enough: the first control need not be visible.
  await page.locator('.one-0').waitFor({ state: 'attached' })
  const others = async () => {
    const places = await unlike(pairs.length)
    // Much loads when it is seen first.
    for (const place of places)
      await page.evaluate((at) => document.querySelector(`.one-${at}`)?.scrollIntoView(), place)
    // The place in `pairs` leads back to the type, so a failure names the controls. Those still
    // unlike were scrolled to, and are measured again at the next poll.
    return places.map((place) => pairs[place]?.[0].type)
  }
  await expect.poll(others, { interval: 1000 }).toEqual([])
})
