// 300 nodes with 600 links on the flow canvas, beside a plain page of the same elements.
import type { BrowserContext } from 'playwright-core'
import { median, printBeside } from './figures'
import { withPage } from './served-page'

interface Times {
  show: number
  drag: number
}

export const compareFlows = (browser: BrowserContext): Promise<void> =>
  withPage('flow.html', async (address) => {
    const canvas: Times[] = []
    const plain: Times[] = []
    for (let round = 0; round < 9; round++) {
      canvas.push(await measure(browser, address))
      plain.push(await measure(browser, `${address}?plain`))
    }
    const print = (name: string, key: keyof Times) => {
      const [ours, theirs] = [canvas, plain].map((all) => median(all.map((times) => times[key])))
      printBeside(name, ours ?? NaN, 'plain page', theirs ?? NaN)
    }
    print('300 nodes and 600 links shown, milliseconds', 'show')
    print('a step of dragging a node, milliseconds', 'drag')
  })

async function measure(browser: BrowserContext, address: string): Promise<Times> {
  const page = await browser.newPage()
  await page.goto(address)
  const show = await page.evaluate<number>('bench.show()')
  await page.evaluate('bench.drag(10)')
  const drag = await page.evaluate<number>('bench.drag(60)')
  await page.close()
  return { show, drag }
}
