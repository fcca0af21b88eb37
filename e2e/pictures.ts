// Takes the pictures of the README: `npm run pictures`.
import { mkdirSync, writeFileSync } from 'node:fs'
import { devices, type Page } from 'playwright-core'
import { signIn, startBrowser, TestServer } from './harness'

const folder = 'pictures'

const server = new TestServer()
const browser = await startBrowser()
mkdirSync(folder, { recursive: true })
try {
  await server.start()

  const office = await openAs('chenhai')
  // Each click opens the level that holds the next entry, so the order counts. Without `exact`, 订单
  // would also match 销售订单列表, and the click would fail on two buttons.
  for (const entry of ['销售管理', '订单', '销售订单列表']) {
    await office.locator('aside').getByRole('button', { name: entry, exact: true }).click()
  }
  // The locator is looked up anew each time, so the wait below means whichever page is in front
  // after the double click.
  await office.frameLocator('iframe.page:not(.hidden)').locator('tbody td:nth-child(3)').first().dblclick()
  await office.frameLocator('iframe.page:not(.hidden)').getByText('订单明细').waitFor()
  await save(office, 'form', 900)

  const designer = await openAs('sheji', '/formdesign?formid=order')
  await designer.getByRole('tab', { name: '工具箱' }).click()
  await designer.getByRole('application', { name: '画布' }).getByText('客户编码').click()
  await save(designer, 'designer', 900)

  await save(await openAs('chenhai', '/pshow?formid=sales_board'), 'portal', 900)
  await save(await openAs('chenhai', '/scshow?formid=business_screen'), 'screen', 900)

  const phone = await (await browser.newContext(devices['Pixel 7'])).newPage()
  await phone.goto(`${server.origin}/shell/`)
  await phone.getByRole('button', { name: '确定' }).tap()
  await signIn(phone, 'zhangwei')
  await phone.getByText('常用功能').waitFor()
  await save(phone, 'phone', 300)
} finally {
  await browser.close()
  await server.remove()
}

async function openAs(user: string, route?: string): Promise<Page> {
  // A context of its own keeps the storage and the session of one picture away from those of the
  // others.
  const page = await (await browser.newContext({ viewport: { width: 1366, height: 768 } })).newPage()
  await page.goto(server.page('/login'))
  // The theme with the whole menu at the side.
  await page.evaluate(`localStorage.setItem('zolva_theme', 'blue1')`)
  await signIn(page, user)
  await page.waitForURL(/#\/index$/)
  // Going on before the sign-in has ended at the index could let its redirect win over the route.
  if (route) await page.goto(server.page(route))
  return page
}

/** Saves what the page shows when it has come to rest, as wide as the README wants it. */
async function save(page: Page, name: string, width: number): Promise<void> {
  await page.waitForLoadState('networkidle')
  await page.waitForTimeout(6000)
  // The function below runs in the browser and sees only its arguments, so the picture travels as
  // a data URL.
  const source = `data:image/png;base64,${(await page.screenshot()).toString('base64')}`
  const small = await page.evaluate(
    async ({ source, width }) => {
      const picture = new Image()
      picture.src = source
      await picture.decode()
      const canvas = document.createElement('canvas')
      canvas.width = width
      // Keeps the proportions: 1366 by 768 at a width of 900 becomes 900 by 506.
      canvas.height = Math.round((picture.height * width) / picture.width)
      const pen = canvas.getContext('2d')
      if (pen) pen.imageSmoothingQuality = 'high'
      pen?.drawImage(picture, 0, 0, canvas.width, canvas.height)
      return canvas.toDataURL('image/webp', 0.8)
    },
    { source, width },
  )
  // Only what follows the comma of the data URL is the encoded picture.
  writeFileSync(`${folder}/${name}.webp`, Buffer.from(small.split(',')[1] ?? '', 'base64'))
}
