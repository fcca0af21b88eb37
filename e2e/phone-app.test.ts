/*
 * Follows a buyer and then her manager through the phone app, from finding the server to approving
 * a request, and ends with the app beside the main frame in one browser. The tests up to the
 * manager's run in order on the same phone, each starting where the one before left it, so they
 * can't be run singly or moved. The app stacks its pages and shows forms in frames, so helpers
 * look on the phone, in the page on top or in its frame.
 */
import Database from 'libsql'
import type { FrameLocator, Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { pressBack, write } from './hands'
import { password, signIn as signInAtDesk } from './harness'
import { button, field, prepareWalks } from './walks'

const { server, openPhone } = prepareWalks()

const tap = (place: Page | Locator | FrameLocator, name: string) => button(place, name).tap()

let phone: Page
/**
 * The number of the request that the buyer submits. Later tests find the request by it in her list
 * and in her manager's, so it has to be set before `task` is used.
 */
let request: string

/** The page on top. The one before it may still be sliding away. */
const top = () => phone.locator('.page:not([inert], .page-leave-active)')
/** The form, or another page of the platform, that it shows. */
const shown = () => top().locator('iframe').contentFrame()
const tapTab = (name: string) => phone.locator('.tab-bar').getByText(name).tap()
const task = () => top().locator('.work-row', { hasText: request })

async function signIn(user: string, on = phone): Promise<void> {
  await write(on.locator('[name=username]'), user)
  await write(on.locator('[name=password]'), password)
  await tap(on, '登录')
}

/** With the phone's back key. */
async function goBack(): Promise<void> {
  // Holds on to this very element. A locator for the page on top would turn to the page beneath as
  // soon as the first one begins to leave, and the wait would be for the wrong one.
  const page = await top().elementHandle()
  await pressBack(phone)
  await page?.waitForElementState('hidden')
}

async function tapInMore(name: string): Promise<void> {
  await tap(shown(), '更多')
  await tap(shown().getByRole('dialog', { name: '更多' }), name)
}

/** All sessions run out, as they do over lunch. */
function endSessions(): void {
  // Opens the database of the running server, so it waits up to 5 seconds if the server is just
  // writing. The update has no condition and therefore reaches every session.
  const db = new Database(server.file('platform.db'), { timeout: 5000 })
  db.exec("update sessions set last_active = '2020-01-01'")
  db.close()
}

test('a new phone finds its server, and the buyer signs in', async () => {
  phone = await openPhone()
  await phone.context().grantPermissions(['camera'])
  // Photos travel slowly, and nobody waits for them before the next button.
  await phone.context().route(/savefile/, async (route) => {
    await new Promise((later) => setTimeout(later, 3000))
    await route.continue()
  })
  // Nobody has a printer at hand, so this one is played.
  await phone.goto(`${server.origin}/shell/#test`)
  await tap(phone, '确定')
  await signIn('wufang')
})

test('she requests what she scans, with a photo of it', async () => {
  await tap(phone, '采购申请列表')
  await tap(shown(), '新增采购申请')
  await tap(shown(), '扫码添加商品')
  // Scanner and camera are pages of the app, outside the form's frame: the button is tapped in
  // `shown()`, the rest on `phone`, and the result turns up in the form again.
  await write(field(phone, '编码'), 'P0201')
  await tap(phone, '确定')
  await button(shown(), '商品编码 P0201').waitFor()

  await tap(shown(), '拍照')
  await tap(phone, '拍照')
  await tap(phone, '使用照片')

  await write(field(shown(), '申请原因'), '旧柜子锁不上')
  await shown().getByRole('combobox', { name: '需要日期' }).tap()
  await shown().locator('td[aria-current]').tap()
  // The form is filled in by now. Saving has to succeed all the same, with no sign-in on her part.
  endSessions()
  await tap(shown(), '保存')
  await tap(shown(), '提交')
  await tap(shown(), '确定')
  // Waiting for this button makes sure that the request is submitted before its number is read.
  await button(shown(), '撤销').waitFor()
  request = await field(shown(), '申请单号').inputValue()
  await goBack()
  await shown().getByText(request).waitFor()
  await goBack()
})

test('a password that she has changed on another phone is asked for once, over what she has entered', async () => {
  await tap(phone, '采购申请列表')
  await tap(shown(), '新增采购申请')
  await write(field(shown(), '申请原因'), '再要一个')

  const newPassword = 'another-River-2'
  const other = await openPhone()
  await other.goto(`${server.origin}/shell/`)
  await tap(other, '确定')
  await signIn('wufang', other)
  await other.locator('.tab-bar').getByText('我的').tap()
  await other.getByText('修改密码').tap()
  await write(other.getByPlaceholder('原始密码'), password)
  for (const name of ['新密码', '确认密码']) await write(other.getByPlaceholder(name), newPassword)
  await tap(other, '确定')
  await other.getByText('修改成功').waitFor()

  // The scan needs the server, and the password that this phone knows no longer works. The form
  // asks for the new one without being left.
  await tap(shown(), '扫码添加商品')
  await write(field(phone, '编码'), 'P0201')
  await tap(phone, '确定')
  await write(shown().locator('[name=password]'), newPassword)
  await tap(shown(), '登录')
  // The product arrives without a second scan: what was interrupted goes on after signing in.
  await button(shown(), '商品编码 P0201').waitFor()
  // Not `goBack`, which waits for the page to vanish: here a question has to be answered first.
  await pressBack(phone)
  await phone.getByText('单据未保存，是否关闭?').waitFor()
  await tap(phone, '确定')
  await button(shown(), '新增采购申请').waitFor()
  await goBack()
})

test('she finds a printer and prints a label', async () => {
  await tap(phone, '商品档案')
  await shown().getByText('P0201').tap()
  await button(shown(), '修改').waitFor()
  await tap(shown(), '更多')
  const menu = shown().getByRole('dialog', { name: '更多' })
  await menu.waitFor()
  // With the menu open the back key closes just the menu. The form has to stay, as the next step
  // opens its menu again.
  await pressBack(phone)
  await menu.waitFor({ state: 'hidden' })
  // With no printer known yet this leads to the search. Once one is found, she goes back and
  // prints from the menu a second time.
  await tapInMore('打印标签')
  await tap(phone, '搜索打印机')
  await phone.getByText('成功添加打印机').waitFor()
  await goBack()
  await tapInMore('打印标签')

  await tap(phone, '测试模式')
  // `[^]*` also matches line breaks, so the three parts may stand on separate lines of the label,
  // but in this order.
  await expect.poll(() => phone.locator('.test-label').innerText()).toMatch(/文件柜[^]*P0201[^]*PRINT/)
  await phone.locator('.test-panel [role=button]').tap()
  await goBack()
  await goBack()
})

test('she checks in where she is, after a night without asking the server for anything, and signs out', async () => {
  endSessions()
  await phone.getByText('考勤打卡').tap()
  await phone.getByText('没有定位权限').waitFor()
  await phone.context().grantPermissions(['geolocation'])
  await phone.context().setGeolocation({ latitude: 31.2304, longitude: 121.4737, accuracy: 20 })
  await tap(phone, '重新定位')
  // The app doesn't show the raw position: 31.2304, 121.4737 set above becomes 31.22846, 121.47822
  // here, and the record of the check-in has to show the same.
  await phone.getByText('31.22846, 121.47822').waitFor()
  await phone.getByRole('combobox', { name: '考勤分组' }).selectOption('外勤打卡')
  await phone.getByRole('button', { name: /^打卡/ }).first().tap()
  await write(field(phone, '请输入签到说明'), '拜访客户')
  // The page asks before it drops the remark.
  await pressBack(phone)
  // Cancelling keeps her on the page with the remark, which the record below has to contain.
  await tap(phone, '取消')
  await tap(phone, '打 卡')
  await tap(phone, '打卡记录')
  await top().getByText('31.22846, 121.47822').waitFor()
  await top().getByText('拜访客户').waitFor()
  await goBack()
  await goBack()

  await tapTab('工作')
  await tap(top(), '我的')
  await task().waitFor()
  await tapTab('我的')
  await tap(phone, '退出登录')
  await tap(phone, '确定')
  await phone.locator('[name=username]').waitFor()
})

test('the manager sees nothing of hers on the same phone but the request that waits for him', async () => {
  // The app has told the server of her sign-out, and asked what it needs, before he types.
  await phone.goto(`${server.origin}/shell/`, { waitUntil: 'networkidle' })
  await signIn('zhaolei')
  await tapTab('工作')
  // A tunnel keeps the photo away, which comes behind it.
  await phone.route(/GetAttFile/, (route) => route.abort())
  await task().tap()
  await button(shown(), '下载 photo.jpg').scrollIntoViewIfNeeded()
  const photo = shown().locator('.file img')
  // False while the picture is loading, 0 once it has failed, and its width when it is there.
  // Waiting for exactly 0 therefore means a failed picture and not a slow one.
  const width = () => photo.evaluate((image: HTMLImageElement) => image.complete && image.naturalWidth)
  await expect.poll(width).toBe(0)
  await phone.unroute(/GetAttFile/)
  // Going offline and back tells the page that the network has returned. That alone has to bring
  // the picture, with no tap and no reload.
  await phone.context().setOffline(true)
  await phone.context().setOffline(false)
  await expect.poll(width).toBeGreaterThan(0)
  await tap(shown(), '审批')
  const card = shown().getByRole('region', { name: '审批' })
  await tap(card, '拍照')
  await tap(phone, '拍照')
  await tap(phone, '使用照片')
  await tap(card, '提交')
  // The list comes back by itself.
  await button(top(), '已办').waitFor()
  await task().waitFor({ state: 'detached' })
  await tapTab('我的')
  await top().getByText('赵小磊').first().waitFor()
  // Looks at what the server has stored: his photo has to be there exactly once.
  const db = new Database(server.file('platform.db'), { readonly: true })
  expect(db.prepare("select name from files where class = 'zolva_approve_upload'").all()).toHaveLength(1)
  db.close()
  // Nothing is played for him.
  expect(await button(phone, '测试模式').count()).toBe(0)
})

test('for the main frame in the same browser the app changes nothing', async () => {
  const desk = await openPhone()
  await desk.goto(server.page('/login'))
  await signInAtDesk(desk, 'zhaolei')
  await desk.waitForURL(/#\/index$/)
  // A snapshot of what the main frame keeps in the browser, without the app's own keys. Values are
  // cut to 50 characters to keep a failure readable, and sorted because the storage promises no
  // order.
  const kept = () =>
    desk.evaluate(() =>
      Object.entries(localStorage)
        // The main frame notes the stamp of its user by itself, some time after it has begun.
        .filter(([key]) => !key.startsWith('phone.') && key !== 'zolva_userstamp')
        .map(([key, value]) => `${key}: ${value.slice(0, 50)}`)
        .sort(),
    )
  const before = await kept()

  // A second page in the same context shares the storage of the first, which is the point of this
  // test. It is assigned to `phone` because the helpers work on that variable.
  phone = await desk.context().newPage()
  await phone.goto(`${server.origin}/shell/`)
  await tap(phone, '确定')
  await signIn('zhaolei')
  await tap(phone, '采购申请列表')
  await button(shown(), '新增采购申请').waitFor()
  expect(await kept()).toEqual(before)
})
