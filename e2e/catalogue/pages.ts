import type { BrowserContext, Page } from 'playwright-core'
import type { ControlDescriptor } from '@common/design'
import { textOf } from '@/lib/format/text'

/** A control that is to be drawn, and what was changed of what is offered. */
export interface Case {
  control: ControlDescriptor
  changes?: string
}

/** Where controls are drawn. */
export interface View {
  context: BrowserContext
  address: string
  width: number
  /** By default, all is seen at once. */
  height?: number
  /** Those of the whole page. */
  settings: object
  /** Controls stand in rows alone. */
  inRows: boolean
  /** The types that show nothing, some only with the setting that is named behind them. */
  unseen: readonly string[]
}

declare global {
  interface Window {
    told: string[]
  }
}

/** Opens a page that shows the controls, marked by `case-` and their place, and keeps what is told there. */
export async function openCases(
  cases: readonly Case[],
  view: Omit<View, 'unseen'>,
): Promise<{ page: Page; logged: string[] }> {
  const page = await view.context.newPage()
  await page.setViewportSize({ width: view.width, height: view.height ?? 12_000 })
  const logged: string[] = []
  page.on('pageerror', ({ message, stack }) => logged.push(stack ?? message))
  page.on('console', (message) => {
    const text = message.text()
    if (message.type() !== 'error') return
    logged.push(text.includes('Failed to load') ? `${text} ${message.location().url}` : text)
  })
  const list = cases.map(({ control }, index) => {
    const mark = (classes: unknown) => `${textOf(classes)} case-${index}`
    const { usercssname, usercssname1 } = control
    const item = { ...control, usercssname: mark(usercssname), usercssname1: mark(usercssname1) }
    return view.inRows ? { type: 'layout', key: `row_${index}`, cols: [{ span: 24, items: [item] }] } : item
  })
  const design = JSON.stringify({ form: view.settings, list })
  const isPart = view.address.includes('/partshow')
  const result = isPart ? design : { formcontrols: design, btnstatus: '[]' }
  await page.route(isPart ? /getdesignmodelpart/ : /getdesignmodel(?!part)/, (route) =>
    route.fulfill({ json: { bsuc: true, msg: '', result, result1: [] } }),
  )
  await page.addInitScript(keepMessages)
  await page.goto(view.address)
  return { page, logged }
}

/** Draws the controls on one page, and gives what that told and those with nothing to be seen. */
export async function draw(
  cases: readonly Case[],
  view: View,
): Promise<{ told: string[]; blank: Set<string> }> {
  const { page, logged } = await openCases(cases, view)
  const nameOf = ({ control, changes = '' }: Case) => {
    const type = textOf(control.type)
    const known = view.unseen.find((one) => {
      const [kind, setting = ''] = one.split(' ')
      return kind === type && changes.includes(setting)
    })
    return known ?? `${type} ${changes}`
  }
  const end = Date.now() + 60_000
  let blank: number[]
  for (;;) {
    blank = await blanks(page, cases.length)
    const missing = blank.find((index) => cases[index] && !view.unseen.includes(nameOf(cases[index])))
    if (missing === undefined || Date.now() > end) break
    // Much loads when it is seen first.
    await page.evaluate((index) => document.querySelector(`.case-${index}`)?.scrollIntoView(), missing)
    await page.waitForTimeout(200)
  }
  // Scripts have run then, and what failed has been told.
  await page.evaluate('window.activehost?.whenReady()')
  const covered = (await overlaps(page)).map((places) =>
    places.map((index) => cases[index]?.control.type).join(' lies over '),
  )
  const told = [...logged, ...(await page.evaluate(() => window.told)), ...covered]
  await page.close()
  return {
    told: [...new Set(told)],
    blank: new Set(blank.flatMap((index) => (cases[index] ? nameOf(cases[index]) : []))),
  }
}

/** Messages go by themselves. */
function keepMessages(): void {
  window.told = []
  new MutationObserver((changes) => {
    for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes])) {
      if (!(node instanceof Element)) continue
      const message = '.el-message, .el-message-box, .el-notification'
      const found = node.matches(message) ? node : node.querySelector(message)
      if (found) window.told.push(found.textContent)
    }
  }).observe(document, { childList: true, subtree: true })
}

/** The places of the marked controls in which nothing is to be seen. */
const blanks = (page: Page, total: number): Promise<number[]> =>
  page.evaluate((count) => {
    const isColour = (colour: string) => !/^rgba\(.*, 0\)$/.test(colour)

    function hasLook(style: CSSStyleDeclaration, isLeaf: boolean): boolean {
      if (style.backgroundImage !== 'none' || (style.maskImage || 'none') !== 'none') return true
      const hasBorder = (['Top', 'Left'] as const).some(
        (side) => parseFloat(style[`border${side}Width`]) > 0 && isColour(style[`border${side}Color`]),
      )
      return isLeaf && (isColour(style.backgroundColor) || hasBorder)
    }

    function isDrawn(canvas: HTMLCanvasElement): boolean {
      const { width, height } = canvas
      const pen = new OffscreenCanvas(width || 1, height || 1).getContext('2d')
      if (!width || !height || !pen) return false
      pen.drawImage(canvas, 0, 0)
      return pen.getImageData(0, 0, width, height).data.some(Boolean)
    }

    const shapes = `[role=progressbar], input, textarea, video, iframe, object, path, rect, circle, line, polygon,
      polyline, use`

    function paints(element: Element): boolean {
      if (!element.checkVisibility({ visibilityProperty: true, opacityProperty: true })) return false
      const before = getComputedStyle(element, '::before')
      if (!['none', 'normal'].includes(before.content) && hasLook(before, true)) return true
      const { width, height } = element.getBoundingClientRect()
      if (!width && !height) return false
      if (element instanceof HTMLImageElement) return element.naturalWidth > 0
      if (element instanceof HTMLCanvasElement) return isDrawn(element)
      const hasText = [...element.childNodes].some((node) => node instanceof Text && node.data.trim())
      return (
        hasText || element.matches(shapes) || hasLook(getComputedStyle(element), !element.childElementCount)
      )
    }

    return Array.from({ length: count }, (_, index) => index).filter((index) => {
      const item = document.querySelector(`.case-${index}`)
      const content = item?.querySelector(':scope > .field > .content') ?? item
      return !content || ![content, ...content.querySelectorAll('*')].some(paints)
    })
  }, total)

/** Pairs of marked controls that lie over each other, by what is to be seen of them. */
const overlaps = (page: Page): Promise<number[][]> =>
  page.evaluate(() => {
    interface Box {
      left: number
      top: number
      right: number
      bottom: number
    }
    /** Nothing that anybody looks for: hidden, over the page, or an ornament. */
    const isNothing = ['hidden', 'fixed', 'none']
    const painted = 'input, textarea, img, canvas, svg, button, iframe, td, th'

    /** What is seen of an element and all that it holds, where nothing around cuts it. */
    function seen(element: Element, around?: Box): Box[] {
      const style = getComputedStyle(element)
      const { left, top, right, bottom } = element.getBoundingClientRect()
      const box = {
        left: Math.max(left, around?.left ?? left),
        top: Math.max(top, around?.top ?? top),
        right: Math.min(right, around?.right ?? right),
        bottom: Math.min(bottom, around?.bottom ?? bottom),
      }
      const isEmpty = box.left >= box.right || box.top >= box.bottom
      if ([style.visibility, style.position, style.pointerEvents].some((word) => isNothing.includes(word)))
        return []
      const hasText = [...element.childNodes].some((node) => node instanceof Text && node.data.trim())
      const own = !isEmpty && (hasText || element.matches(painted)) ? [box] : []
      if (element instanceof SVGElement) return own
      const inner = style.overflow === 'visible' ? around : box
      return [...own, ...[...element.children].flatMap((child) => seen(child, inner))]
    }

    // Those with a position of their own are meant to.
    const marked = [...document.querySelectorAll('.zolvacontrol[class*="case-"]')].filter(
      (element) => getComputedStyle(element).position !== 'absolute',
    )
    const placed = marked
      .map((element) => {
        const boxes = element.checkVisibility() ? seen(element) : []
        return {
          index: Number(/case-(\d+)/.exec(element.className)?.[1]),
          top: Math.min(...boxes.map(({ top }) => top)),
          bottom: Math.max(...boxes.map(({ bottom }) => bottom)),
          boxes,
        }
      })
      .filter(({ boxes }) => boxes.length)
      .sort((a, b) => a.top - b.top)
    const cover = (a: Box, b: Box) =>
      Math.min(a.right, b.right) - Math.max(a.left, b.left) > 2 &&
      Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top) > 2
    return placed.flatMap((one, place) =>
      placed
        .slice(place + 1)
        .filter(({ top }) => top < one.bottom)
        .filter(({ boxes }) => boxes.some((box) => one.boxes.some((other) => cover(box, other))))
        .map(({ index }) => [one.index, index]),
    )
  })
