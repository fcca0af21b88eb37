import type { Locator, Page } from 'playwright-core'

/** What people's hands do, and `fill` and `click` don't. */

let tappedAt = 0
/** What follows sooner is the second tap of two, which a browser may keep for itself. */
export async function tapOn(target: Locator): Promise<void> {
  await target.page().waitForTimeout(Math.max(0, tappedAt + 550 - Date.now()))
  await target.tap()
  tappedAt = Date.now()
}

/** Numbers, codes, dates and choices are selected by the click into them. */
const typedAnew = 'input:is([inputmode=decimal], [inputmode=numeric], [data-typed-anew])'

/** Writes into a box in place of what stands there. */
export async function write(box: Locator, text: string): Promise<void> {
  const page = box.page()
  // Letters that come before the box can be written into are lost.
  const ready = box.locator(':scope:read-write')
  const [isTouched, isTypedAnew] = await ready.evaluate(
    (element, anew) => [navigator.maxTouchPoints > 0, element.matches(anew)],
    typedAnew,
  )
  await (isTouched ? tapOn(ready) : ready.click())
  if (!isTypedAnew) await page.keyboard.press('Control+a')
  if (!text) await page.keyboard.press('Delete')
  // Nobody types these.
  if (text.length > 200) return page.keyboard.insertText(text)
  for (const [part, keys] of text.matchAll(/([\n -~]+)|[^\n -~]+/g)) {
    if (keys) await page.keyboard.type(keys)
    else await compose(page, 'z', part)
  }
}

/** Opens another tab in front of the page, which would believe otherwise that it still has the keyboard. */
export async function openInFront(page: Page): Promise<void> {
  const input = await page.context().newCDPSession(page)
  await input.send('Emulation.setFocusEmulationEnabled', { enabled: false })
  await (await page.context().newPage()).bringToFront()
  // Amid other windows the browser may leave it the keyboard.
  await page
    .waitForFunction(() => !document.hasFocus(), undefined, { polling: 100, timeout: 2000 })
    .catch(() => undefined)
}

/** A key that belongs to the input method, and who tells the page of it. */
interface MethodKey {
  key: string
  browser: 'Windows' | 'Mac' | 'Safari'
}

/**
 * Writes a word as input methods do: its letters are composed first. Without a word it is given up. It ends by itself, or
 * by a key.
 */
export async function compose(page: Page, letters: string, word = '', by?: MethodKey): Promise<void> {
  const input = await page.context().newCDPSession(page)
  const show = (text: string) =>
    input.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  const end = () => (word ? input.send('Input.insertText', { text: word }) : show(''))
  async function press({ key, browser }: MethodKey): Promise<void> {
    const told = { key: browser === 'Windows' ? 'Process' : key, code: key, windowsVirtualKeyCode: 229 }
    for (const type of ['rawKeyDown', 'keyUp'] as const)
      await input.send('Input.dispatchKeyEvent', { type, ...told })
  }
  for (let count = 1; count <= letters.length; count++) await show(letters.slice(0, count))
  // Safari ends the word first, so that its key seems to be an ordinary one.
  if (by && by.browser !== 'Safari') await press(by)
  await end()
  if (by?.browser === 'Safari') await press(by)
  await input.detach()
}

/** Into whatever has the keyboard. */
export const paste = (page: Pick<Page, 'evaluate'>, text: string): Promise<void> =>
  page.evaluate((copied) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', copied)
    const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
    document.activeElement?.dispatchEvent(event)
  }, text)

/** Clicks where the target stands now, twice. What the first click brings there gets the second one. */
export async function doubleClick(target: Locator, position?: { x: number; y: number }): Promise<void> {
  const { mouse } = target.page()
  await target.hover({ position })
  for (const clickCount of [1, 2]) {
    await mouse.down({ clickCount })
    await mouse.up({ clickCount })
    await target.page().waitForTimeout(100)
  }
}

/** Two fingers on a touchpad, which scrolls by many small steps. */
export async function swipe(target: Locator, distance: number): Promise<void> {
  await target.hover()
  for (let step = 0; step < 20; step++) await target.page().mouse.wheel(0, distance / 20)
}

export const pressBack = (page: Page): Promise<void> => page.evaluate(() => history.back())

/** Playwright's own mouse, which can't be told to move while it clicks. */
interface Mouse {
  click(progress: Progress, x: number, y: number, options?: Press & { delay?: number }): Promise<void>
  move(progress: Progress, x: number, y: number, options: { forClick: true }): Promise<void>
  down(progress: Progress, options: Press): Promise<void>
  up(progress: Progress, options: Press): Promise<void>
}
interface Press {
  button?: 'left' | 'right'
  clickCount?: number
}
interface Progress {
  setAllowConcurrentOrNestedRaces(isAllowed: boolean): void
  wait(time: number): Promise<void>
}

/** From now on the pointer moves a little in each click on a page, as a hand does. */
export function moveInClicks(page: Page): void {
  const { _connection } = page as unknown as { _connection: { toImpl(page: Page): { mouse: Mouse } } }
  let mouse: Mouse
  try {
    mouse = _connection.toImpl(page).mouse
  } catch {
    // A page that was opened for a download has gone by now.
    return
  }
  mouse.click = async (progress, x, y, { clickCount = 1, delay = 0, button } = {}) => {
    const move = (by: number) => mouse.move(progress, x + 3 * by, y + by, { forClick: true })
    // Nobody waits for the answers, so that nothing comes between.
    progress.setAllowConcurrentOrNestedRaces(true)
    const sent = [move(0)]
    for (let count = 1; count <= clickCount; count++) {
      sent.push(mouse.down(progress, { button, clickCount: count }), move(1))
      if (delay) await progress.wait(delay)
      sent.push(mouse.up(progress, { button, clickCount: count }))
    }
    await Promise.all(sent)
    progress.setAllowConcurrentOrNestedRaces(false)
  }
}

async function middleOf(target: Locator): Promise<[x: number, y: number]> {
  const place = await target.boundingBox()
  if (!place) throw new Error('It is out of sight')
  return [place.x + place.width / 2, place.y + place.height / 2]
}

/** A finger goes from the middle of the target by so many pixels, after it has rested there. */
export async function moveFinger(
  target: Locator,
  [right, down]: readonly [number, number],
  rest = 0,
): Promise<void> {
  const page = target.page()
  const [x, y] = await middleOf(target)
  const input = await page.context().newCDPSession(page)
  await input.send('Emulation.setTouchEmulationEnabled', { enabled: true })
  const touch = (type: 'touchStart' | 'touchMove', way: number) =>
    input.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: [{ x: x + way * right, y: y + way * down }],
    })
  await touch('touchStart', 0)
  await page.waitForTimeout(rest)
  for (let step = 1; step <= 10; step++) {
    await touch('touchMove', step / 10)
    await page.waitForTimeout(20)
  }
  await input.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await input.detach()
}

/** Drags from the middle of the target by so many pixels. `meanwhile` happens before it is let go. */
export async function dragBy(
  target: Locator,
  [right, down]: readonly [number, number],
  meanwhile?: () => Promise<void>,
): Promise<void> {
  const { mouse } = target.page()
  const [x, y] = await middleOf(target)
  await mouse.move(x, y)
  await mouse.down()
  await mouse.move(x + right / 2, y + down / 2, { steps: 3 })
  await mouse.move(x + right, y + down, { steps: 3 })
  await meanwhile?.()
  await mouse.up()
}
