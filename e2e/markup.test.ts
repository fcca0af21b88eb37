import type { Browser, Page } from 'playwright-core'
import { build } from 'vite'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startBrowser } from './harness'

// The cleaner leans on the browser's own reading of markup, which no imitation of a page has.
let browser: Browser
let page: Page

beforeAll(async () => {
  const built = await build({
    configFile: false,
    logLevel: 'error',
    build: { write: false, lib: { entry: 'web/kit/markup.ts', formats: ['iife'], name: 'markup' } },
  })
  const [bundle] = [built].flat()
  if (!bundle || !('output' in bundle)) throw new Error('Nothing was built')
  browser = await startBrowser()
  page = await browser.newPage()
  await page.addScriptTag({ content: bundle.output[0].code })
})
afterAll(() => browser.close())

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
