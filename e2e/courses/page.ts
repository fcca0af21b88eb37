import type { BrowserContext } from 'playwright-core'

export interface Spot {
  x: number
  y: number
}

interface Course {
  /** The page of the tab in front. */
  readonly front: Window
  /** An element of the window on top, by its words or its place among others. Nothing where nobody can click it now. */
  spot(selector: string, which?: string | number): Spot | undefined
  /** What has to be answered first. */
  question(): string | undefined
  isBusy(): boolean
  /** All messages since the last call. */
  readonly told: string[]
}

declare global {
  interface Window {
    course: Course
  }
}

/** Makes `window.course`, by which somebody finds their way in the main frame and the pages of its tabs. */
export const addCourse = (context: BrowserContext) =>
  context.addInitScript(() => {
    addEventListener('DOMContentLoaded', () => {
      // These would take time that nobody lets go by.
      const style = '*, ::before, ::after { transition: none !important; animation: none !important }'
      document.head.append(Object.assign(document.createElement('style'), { textContent: style }))
    })
    new MutationObserver((changes) => {
      for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes]))
        if (node instanceof HTMLElement && node.matches('.el-message'))
          top?.course.told.push(node.textContent.trim())
    }).observe(document, { childList: true, subtree: true })
    if (window !== top) return

    const all = (place: ParentNode, selector: string) =>
      [...place.querySelectorAll<HTMLElement>(selector)].filter((one) =>
        one.checkVisibility({ visibilityProperty: true }),
      )
    const words = (element: Element) => element.textContent.trim() || element.ariaLabel
    const levelOf = (window: HTMLElement) =>
      Number(getComputedStyle(window.closest('.el-overlay') ?? window).zIndex)
    const tab = () => all(document, 'iframe.zolva_fun_frame')[0] as HTMLIFrameElement | undefined
    const pages = () => [document, course.front.document]
    const windowOn = (page: Document) =>
      all(page, '.el-dialog, .el-drawer, .el-message-box')
        .sort((one, other) => levelOf(one) - levelOf(other))
        .at(-1)
    const onTop = () => windowOn(document) ?? windowOn(course.front.document) ?? course.front.document

    const course: Course = (window.course = {
      get front() {
        return tab()?.contentWindow ?? window
      },
      spot(selector, which = 0) {
        const found = all(selector.startsWith('.tab-strip') ? document : onTop(), selector)
        const element = typeof which === 'number' ? found[which] : found.find((one) => words(one) === which)
        if (!element) return undefined
        element.scrollIntoView({ block: 'nearest' })
        const { x, y, width, height } = element.getBoundingClientRect()
        const place = { x: x + Math.min(width / 2, 40), y: y + height / 2 }
        const page = element.ownerDocument
        const there = page.elementFromPoint(place.x, place.y)
        // The editor of a cell lies over it.
        const around = element.closest('.lines') ?? element
        if (!there || !(around.contains(there) || there.contains(element))) return undefined
        const frame = page.defaultView?.frameElement?.getBoundingClientRect()
        return { x: place.x + (frame?.x ?? 0), y: place.y + (frame?.y ?? 0) }
      },
      question: () =>
        pages()
          .flatMap((page) => all(page, '.el-message-box'))[0]
          ?.textContent.trim(),
      isBusy: () =>
        window.time.isWaiting() ||
        !Reflect.get(course.front, 'activehost') ||
        Boolean(Reflect.get(Reflect.get(window, 'framehost') as object, 'isloading')) ||
        [window, course.front].some((page) => (Reflect.get(page, 'openMasks') as [] | undefined)?.length),
      told: [],
    })
  })
