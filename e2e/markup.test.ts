/*
 * Runs the markup cleaner in a real browser page and compares its output with exact strings, then
 * opens whole forms and measures where markup from records and templates lands on the screen. The
 * two string tables share the page that the setup opens once, and need its script to stay loaded
 * there. The walks after them open pages of their own; a walk that brings a design serves it
 * before it goes to the form.
 */
import type { Page } from 'playwright-core'
import { build } from 'vite'
import { beforeAll, expect, it } from 'vitest'
import { serveDesign } from './own-design'
import { prepareWalks } from './walks'

const { server, openPage, openAs } = prepareWalks()

// The cleaner leans on the browser's own reading of markup, which no imitation of a page has.
let page: Page

beforeAll(async () => {
  // Nothing goes to disk with `write: false`. The iife format with a name puts the exports into a
  // global `markup`, by which the checks below call them.
  const built = await build({
    configFile: false,
    logLevel: 'error',
    build: { write: false, lib: { entry: 'web/kit/markup.ts', formats: ['iife'], name: 'markup' } },
  })
  // Vite gives one result, a list of them or a watcher: `flat` evens out the first two, and the
  // check for `output` rules out the third.
  const [bundle] = [built].flat()
  if (!bundle || !('output' in bundle)) throw new Error('Nothing was built')
  page = await openPage()
  await page.addScriptTag({ content: bundle.output[0].code })
})

// A row with one string has to come out unchanged, since `wanted` falls back to `given`; a second
// string is the expected result.
it.each([
  ['保存成功<br/>共 3 条 & 更多', '保存成功<br>共 3 条 &amp; 更多'],
  ['<b>1</b> <i>2</i> <u>3</u> <strong>4</strong> <em>5</em>'],
  ['<span style="color:red;font-weight:bold">逾期</span>'],
  [
    '<p style="color:rgb(1, 2, 3);position:fixed;background:url(//x)">a</p>',
    '<p style="color:rgb(1, 2, 3)">a</p>',
  ],
  ['<span style="color:url(//x)">a</span>', '<span>a</span>'],
  ['<b onclick="run()" class="x" id="y" data-z="1" title="t">a</b>', '<b>a</b>'],
  ['a<img src=x onerror=run()><script>run()</script><a href="javascript:run()">b</a>', 'ab'],
])('cleans %s', async (given, wanted = given) => {
  expect(await page.evaluate(`markup.safeMarkup(${JSON.stringify(given)})`)).toBe(wanted)
})

const apart = 'target="_blank" rel="noopener noreferrer"'
// Cases are titled by their index, as the one with 3000 nested tags is 9001 characters long. None
// of its tags is left, just a space for each and the final letter.
it.each<[given: unknown, wanted?: string]>([
  [
    '<a href="https://elsewhere.example" target="_top">a</a>',
    `<a href="https://elsewhere.example" ${apart}>a</a>`,
  ],
  ['<a href="#/show?formid=order">a</a>'],
  ['<label for="button_delete">a</label>', '<label>a</label>'],
  ['<b>Ann</b> <ann@x.com> a<b ?a=1&copy=2', '<b>Ann</b> &lt;ann@x.com&gt; a&lt;b ?a=1&amp;copy=2'],
  ['<video src="/a"><track src="/b"></video><audio src="/c"></audio>a', 'a'],
  ['<b>'.repeat(3000) + 'a', ' '.repeat(3000) + 'a'],
  [7, '7'],
])('cleans what scripts make of a record: case %#', async (given, wanted = given) => {
  expect(await page.evaluate(`markup.styledMarkup(${JSON.stringify(given)})`)).toBe(wanted)
})

const overlay = '<a href="#/login" style="position:fixed;inset:0;z-index:9999;background:red">重新登录</a>'
const rows = [{ id: 1, name: `甲${overlay}`, begin: '2024-03-05', days: 3 }]
const name = { value: 'name', field: 'name', label: '名称', width: 200, visible: true }

it.each([
  {
    type: 'table',
    height: '200px',
    showheader: 1,
    cols: [name],
    formatter: 'return `<b>${cellvalue}</b>`',
  },
  {
    type: 'gantt',
    options: {
      idfield: 'id',
      labelfield: 'name',
      startfield: 'begin',
      durationfield: 'days',
      items: [name],
    },
  },
  { type: 'label', options: { displaytext: '{{ "" }}<span v-html="formdata.order_lines[0].name"></span>' } },
])("a record's text stays in its place in a $type", async (control) => {
  const page = await openAs('sunyue', '/index')
  const aftervoucherinit = `await this.addVoucher('', 0); this.data.order_lines = ${JSON.stringify(rows)}`
  const list = [{ key: 'shown', name: 'shown', datasource: 'order_lines', ...control }]
  await serveDesign(page, { form: { aftervoucherinit }, list })
  await page.goto(server.page('/show?formid=order'))
  const link = page.getByRole('link', { name: '重新登录' }).first()
  await link.waitFor()
  // If the link's style took effect, it would fill the window and be what lies 9 pixels from the
  // bottom right corner.
  expect(
    await link.evaluate((link) => document.elementFromPoint(innerWidth - 9, innerHeight - 9) === link),
  ).toBe(false)
})

it("a template's badge stands at the corner of its card, and its sentence runs on", async () => {
  const page = await openAs('sunyue', '/index')
  // This becomes an expression inside a double-quoted attribute, hence the backticks and the style
  // without quotes: a double quote would end the attribute early.
  const markup = '`客户<b>云砚商贸</b>的订单已经逾期<i style=position:absolute;top:-8px;right:-8px>3</i>`'
  const displaytext = `{{ "" }}<div style="position:relative;width:200px;margin:9px">说明：<span v-html="${markup}"></span></div>`
  await serveDesign(page, {
    list: [{ key: 'shown', name: 'shown', type: 'label', options: { displaytext } }],
  })
  await page.goto(server.page('/show?formid=order'))
  const badge = page.locator('i', { hasText: /^3$/ })
  await badge.waitFor()
  // With `right:-8px` the badge's edge lies 8 pixels beyond its card's. The point probed is one
  // pixel inside the badge's top right corner, so clipping by the card would show. An inline
  // parent lets the sentence run on.
  expect(
    await badge.evaluate((badge) => {
      const { top, right } = badge.getBoundingClientRect()
      const card = badge.closest('div')?.getBoundingClientRect()
      return {
        isSeen: document.elementFromPoint(right - 1, top + 1) === badge,
        beyond: right - (card?.right ?? 0),
        display: badge.parentElement && getComputedStyle(badge.parentElement).display,
      }
    }),
  ).toEqual({ isSeen: true, beyond: 8, display: 'inline' })
})

it('keeps pictures in shape on a phone, for readers as for writers', async () => {
  const page = await openAs('zhangwei', '/show?formid=gallery&isnew=1')
  await page.setViewportSize({ width: 390, height: 800 })
  const pictures = page.locator('.ql-editor img')
  await page.locator('.richtext-editor').first().scrollIntoViewIfNeeded()
  await page.locator('.ql-editor[contenteditable=true]').first().waitFor()
  // More than twice as wide as the screen. Were just the width held back, the height would stay at
  // 800 and the picture be squeezed.
  const wide = '<p><img src="img/mail.png" style="width: 800px; height: 800px;"></p>'
  const values = JSON.stringify({ richtext_empty: wide, richtext_readonly: wide })
  await page.evaluate(`Object.assign(activehost.data, ${values})`)
  await expect.poll(() => pictures.count()).toBe(2)
  for (const picture of await pictures.all()) {
    await expect.poll(async () => (await picture.boundingBox())?.height).toBeGreaterThan(0)
    const { width, height } = (await picture.boundingBox()) ?? {}
    // Without a box both would be undefined and thus equal; the next check fails then.
    expect(height).toBe(width)
    expect(width).toBeLessThan(390)
  }
})
