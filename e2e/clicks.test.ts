import type { Page, Request } from 'playwright-core'
import { expect, test } from 'vitest'
import { signIn } from './harness'
import { prepareWalks } from './walks'

interface Button {
  name: string
  x: number
  y: number
}

declare global {
  interface Window {
    seen?: { changes: number; told: string[] }
  }
}

/** Somebody who presses each button of a page once, also those that come to light by it, and notes what is wrong. */
class Clicker {
  readonly faults: string[] = []
  private pressed = new Set<string>()
  private readonly open = new Set<Request>()
  /** Requests, files, pages and questions of the browser so far. */
  private events = 0
  private address = ''
  private last = ''

  constructor(
    private readonly page: Page,
    /** Brings a user back who has signed out. */
    private readonly signIn: () => Promise<unknown>,
  ) {
    page.on('request', (request) => {
      this.events++
      // What the tabs of a page load, their own walk waits for.
      if (request.frame() === page.mainFrame()) this.open.add(request)
    })
    const end = (request: Request) => void this.open.delete(request)
    page.on('requestfinished', end)
    page.on('requestfailed', end)
    // Those of workers are never said to be finished.
    page.on('response', (response) => {
      if (response.request().resourceType() === 'script') end(response.request())
    })
    page.on('filechooser', () => this.events++)
    page.on('download', () => this.events++)
    page.context().on('page', (other) => {
      this.events++
      void other.close()
    })
    page.on('dialog', (dialog) => {
      this.events++
      void dialog.accept()
    })
    page.on('pageerror', ({ message }) => this.tell(message))
    page.on('console', (message) => {
      if (message.type() === 'error') this.tell(`${message.text()} ${message.location().url}`)
    })
  }

  private tell(fault: string): void {
    this.faults.push(`${this.address.replace(/.*#/, '')} ${this.last}: ${fault}`)
  }

  /** Leaves out what has been pressed before, and adds to it. */
  async press(address: string, pressed: Set<string>): Promise<void> {
    this.address = address
    this.pressed = pressed
    this.last = ''
    await this.begin()
    for (let tries = 1; ; tries++) {
      const button = await this.next()
      if (!button) return
      this.last = button.name
      const isDone = await this.click(button)
      // A mask that comes at the same moment takes a click, and some buttons move when the pointer comes.
      if (!isDone && tries < 3) continue
      if (!isDone) this.tell('nothing happens')
      this.pressed.add(button.name)
      tries = 0
      if (this.page.url() !== address || !(await this.settled())) await this.begin()
    }
  }

  private async begin(): Promise<void> {
    this.open.clear()
    await openAnew(this.page, this.address)
    // On a busy machine the client itself takes some time to start, and there would be nothing to press.
    await this.page.locator('.starting').waitFor({ state: 'detached' })
    await this.page.evaluate(watch)
    await this.settled()
    if (!this.page.url().includes('#/login')) return
    await this.signIn()
    await this.begin()
  }

  /** Closes what lies over the buttons that are left. What can't be closed is left behind. */
  private async next(): Promise<Button | undefined> {
    for (const way of ['', 'Escape', 'Escape', 'anew']) {
      if (way === 'anew') await this.begin()
      else if (way) await this.page.keyboard.press(way)
      if (way) await this.settled()
      const found = await this.page.evaluate(findButton, [...this.pressed])
      if (found !== 'covered') return found
    }
    return undefined
  }

  /** Tells whether that does anything. */
  private async click({ x, y }: Button): Promise<boolean> {
    const { page, events } = this
    const changes = () => page.evaluate(() => window.seen?.changes)
    const before = await changes()
    await page.mouse.click(x, y)
    const end = Date.now() + 3000
    while (Date.now() < end) {
      // A page that goes can't be asked.
      if (this.events > events || (await changes().catch(() => undefined)) !== before) return true
      await page.waitForTimeout(20)
    }
    return false
  }

  /** Waits until nothing is on its way and the page stands still, if it ever does. False when another page has come. */
  private async settled(): Promise<boolean> {
    const start = Date.now()
    let before = -1
    while (Date.now() < start + (this.open.size ? 20_000 : 500)) {
      const now = await this.page.evaluate(lookAgain).catch(() => undefined)
      if (!now) return false
      for (const text of now.told) this.tell(text)
      const isAtWork = now.isClosing || this.open.size
      if (now.changes === before && !isAtWork) return true
      before = isAtWork ? -1 : now.changes
    }
    // The browser leaves out now and then that one has come to its end. The next wait has its own.
    this.open.clear()
    return true
  }
}

/** Also where another route of the page is open. */
async function openAnew(page: Page, address: string): Promise<void> {
  for (let tries = 1; ; tries++) {
    try {
      await page.goto('about:blank')
      await page.goto(address)
      return
    } catch (error) {
      // A page that was about to go by itself comes in between.
      if (tries === 5) throw error
      await page.waitForTimeout(500)
    }
  }
}

/** Counts the changes of the page, and keeps the messages that nobody can understand. */
function watch(): void {
  const seen = (window.seen = { changes: 0, told: [] as string[] })
  for (const event of ['input', 'change']) addEventListener(event, () => seen.changes++, true)
  const notes = '.el-message, .el-notification'
  const isNote = (node: Node) => node instanceof Element && node.matches(notes)

  function keep(text: string): void {
    // Names that stand on the page are known to whoever reads it.
    const isKnown = (word: string) => document.body.textContent.split(word).length > text.split(word).length
    if (!text || !(text.match(/[a-z]\w+/gi) ?? []).every(isKnown)) seen.told.push(text)
  }

  new MutationObserver((changes) => {
    for (const { target, addedNodes, removedNodes } of changes) {
      // They go by themselves.
      if ((target instanceof Element && target.closest(notes)) || [...removedNodes].some(isNote)) continue
      seen.changes++
      for (const node of addedNodes) {
        if (!(node instanceof Element)) continue
        const message = `${notes}, .el-message-box`
        const found = node.matches(message) ? node : node.querySelector(message)
        if (found) keep(found.textContent)
      }
    }
  }).observe(document, { childList: true, subtree: true, attributes: true, characterData: true })
}

async function lookAgain(): Promise<(Window['seen'] & { isClosing: boolean }) | undefined> {
  // Frames are rare on a busy machine.
  await new Promise((later) => setTimeout(later, 30))
  const isClosing = !!document.querySelector('[class*=-leave-active]:not(.el-message, .el-notification)')
  return window.seen && { changes: window.seen.changes, told: window.seen.told.splice(0), isClosing }
}

/** The last button that was not pressed yet: what has opened over a page stands behind it in the document. */
async function findButton(pressed: string[]): Promise<Button | 'covered' | undefined> {
  const buttons = 'button, [role=button], [role=menuitem], [role=tab], [role=switch], a'
  const unable = ':disabled, [aria-disabled=true], [aria-selected=true], [aria-current], [inert] *'

  /** What stands in each row, or among many of its kind, is pressed once. */
  function nameOf(element: HTMLElement): string {
    const cell = element.closest<HTMLTableCellElement>('td, th')
    if (cell) {
      const place = [...cell.querySelectorAll(buttons)].indexOf(element) + 1
      return cell.matches('td')
        ? `button ${place} of column ${cell.cellIndex + 1}`
        : `button ${place} of a title`
    }
    const { className, parentElement } = element
    const alike = [...(parentElement?.children ?? [])].filter((one) => one.className === className)
    if (className && alike.length > 12) return `one of many .${className}`
    const text = element.ariaLabel || element.title || element.innerText.trim() || className
    return text.replace(/\d+/g, '0').replace(/\s+/g, ' ').slice(0, 40)
  }

  let isCovered = false
  for (const element of [...document.querySelectorAll<HTMLElement>(buttons)].reverse()) {
    if (element.matches(unable)) continue
    if (!element.checkVisibility({ visibilityProperty: true, opacityProperty: true })) continue
    const name = nameOf(element)
    if (pressed.includes(name)) continue
    for (const isInView of [true, false]) {
      if (!isInView) {
        element.scrollIntoView({ block: 'center', inline: 'nearest' })
        await new Promise((later) => setTimeout(later, 50))
      }
      const { left, top, width, height } = element.getBoundingClientRect()
      const [x, y] = [left + width / 2, top + height / 2]
      if (element.contains(document.elementFromPoint(x, y))) return { name, x, y }
    }
    isCovered = true
  }
  return isCovered ? 'covered' : undefined
}

interface Entry {
  cname: string
  cpage: string
  items: Entry[]
}

const entriesIn = (entries: readonly Entry[]): Entry[] =>
  entries.flatMap((entry) => [...(entry.cpage ? [entry] : []), ...entriesIn(entry.items)])

/** Buttons that do nothing, and why that is right. */
const idle: Record<string, readonly string[]> = {
  // A preview of the frame, which has no functions open.
  '#/mainformset?key=demo': ['首页', '消息', '刷新当前功能'],
  // Nothing is typed, and all mails are shown.
  '#/mailbox/myrec': ['搜索'],
}

/** What a designer adds by pressing everything comes without its data, and is saved so. Its name stands in a script. */
const lacksData = /不在此设计中|数据源\[\w+\]不存在/

/** `widgets.test.ts` presses what stands there. */
const gallery = '#/show?formid=gallery'

const { server, openPage } = prepareWalks()

/** By page. What one person has pressed, the next ones leave out: they press what they alone are offered. */
const pressed = new Map<string, Set<string>>()

test.for([
  // From outside the company.
  ['hezuo', '/loginform'],
  ['sunyue', '/login'],
  ['zhangwei', '/login'],
  ['sheji', '/login'],
  ['admin', '/login'],
])('every button that %s is offered first does something', async ([user = '', entrance = '']) => {
  const left: string[] = []
  const functions = new Set<string>()
  const faults: string[] = []

  async function pressPages(): Promise<void> {
    const page = await openPage()
    async function enter(): Promise<Entry[]> {
      await openAnew(page, server.page(entrance))
      const menu = page.waitForResponse(/getmenu/)
      await signIn(page, user)
      return entriesIn(((await (await menu).json()) as { result: Entry[] }).result)
    }
    const entries = await enter()
    if (!functions.size) left.push(...entries.map(({ cpage }) => cpage).filter((cpage) => cpage !== gallery))
    for (const { cname } of entries) functions.add(cname)
    const clicker = new Clicker(page, enter)
    for (let cpage = left.shift(); cpage; cpage = left.shift()) {
      // Functions are pressed on their own pages.
      const known = new Set([...(pressed.get(cpage) ?? idle[cpage] ?? []), ...functions])
      pressed.set(cpage, known)
      await clicker.press(server.page(cpage.slice(1)), known)
    }
    faults.push(...clicker.faults)
    await page.close()
  }
  // One browser window would take longer than all other walks together.
  await Promise.all(Array.from({ length: 4 }, pressPages))
  expect(faults.filter((fault) => !lacksData.test(fault))).toEqual([])
})
