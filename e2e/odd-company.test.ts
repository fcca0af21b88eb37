/*
 * Starts the server with the data of another company and walks through three things there:
 * entering a record whose lines are cards, fitting a wide list onto paper, and reading a PDF in
 * the viewer. Values and names are chosen so that a careless conversion on the way would change
 * them.
 */
import { expect, it } from 'vitest'
import { button, field, prepareWalks, recordRoute } from './walks'

const { server, openAs } = prepareWalks({ COMPANY_DIR: 'server/odd-company' })

it('a record with its lines in cards is entered by keyboard alone, and stored as it was shown', async () => {
  const page = await openAs('bo', '/show?formid=trip_cards')
  const shown = () =>
    page.locator('.field input').evaluateAll((inputs) => inputs.map((input) => Reflect.get(input, 'value')))
  await button(page, '新增').click()
  await button(page, 'Two steps').click()
  await field(page, 'Name').focus()
  // Four texts for the record itself and five for each of its two lines, in the order of the
  // inputs on the page. Leading zeros as in '0012' and four decimals as in '1.2345' would not
  // survive being treated as ordinary numbers or amounts.
  const entered = [
    ['Elbe, “by boat”', '0012', '2026-01-05', '1.25'],
    ['wash', 'A1', '2026-01-06', '1.2345', '12.50'],
    ['feed', '0010', '2026-01-07', '0.0001', '3.00'],
  ].flat()
  // Just the first field was given the focus, so each Enter has to lead to the next one, across
  // the cards too.
  for (const text of entered) {
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
  }
  expect(await shown()).toEqual(entered)
  await button(page, '保存').click()
  await page.getByText('保存成功').waitFor()
  await page.goto(server.page(await recordRoute(page, 'trip_cards')))
  // Makes the page start anew, so that the values come from the server and not from what the page
  // still held.
  await page.reload()
  await expect.poll(shown).toEqual(entered)
})

it('paper has all columns of a wide list', async () => {
  const page = await openAs('bo', '/show?formid=trip_list')
  await page.waitForFunction('activehost.tbrefs?.trip_list')
  await page.evaluate("activehost.showPrintModal('trip_list', '', '', 'portrait')")
  const frame = page.frameLocator('iframe[src*=doprint]')
  await frame.getByText('Place’s name').waitFor()
  // The print page is opened by itself, outside its frame, so that the window size and the print
  // medium set below apply to it directly.
  const address = await frame.locator('body').evaluate(() => location.href)
  await page.goto(address)
  await page.setViewportSize({ width: 703, height: 1000 })
  await page.emulateMedia({ media: 'print' })
  const width = () => page.evaluate(() => document.documentElement.scrollWidth)
  expect(await width()).toBeGreaterThan(1000)
  // Emulating the medium doesn't fire this event as real printing does. The list is still over
  // 1000 pixels wide before it, and has to fit the window of 703 after it.
  await page.evaluate(() => dispatchEvent(new Event('beforeprint')))
  expect(await width()).toBeLessThan(710)
})

it('a PDF is shown in its reader’s language, and kept under its own name', async () => {
  const page = await openAs('bo', '/index')
  const file = { name: 'Trip, May.pdf', mimeType: 'application/pdf', buffer: await page.pdf() }
  const sent = await page.request.post(`${server.origin}/plat/sysrun_savefile`, { multipart: { file } })
  const { result } = (await sent.json()) as { result: { url: string }[] }
  // The viewer reads the languages that other pages have loaded.
  await page.waitForFunction('localStorage.zolva_langdata')
  await page.evaluate("localStorage.zolva_lang = 'clang1'")
  const address = encodeURIComponent(`/${result[0]?.url}`)
  await page.goto(`${server.origin}/zolva/pdf/web/viewer.html?dl=1&file=${address}`)
  // Listening begins before the click, or a quick download could be missed.
  const download = page.waitForEvent('download')
  await button(page, 'Download').click()
  expect((await download).suggestedFilename()).toBe(file.name)
})
