import type { BrowserContext } from 'playwright-core'

export interface Spot {
  x: number
  y: number
}

interface Course {
  /** An element of the window on top, by its words or its place among others. Nothing where nobody can click it now. */
  spot(selector: string, which?: string | number): Spot | undefined
  /** What has to be answered first. */
  question(): string | undefined
  isBusy(): boolean
  /** All messages since the last call. */
  told(): string[]
}

declare global {
  interface Window {
    course: Course
  }
}

/** Makes `window.course`, by which somebody finds their way on a page. */
export const addCourse = (context: BrowserContext) =>
  context.addInitScript(() => {
    const all = (place: ParentNode, selector: string) =>
      [...place.querySelectorAll<HTMLElement>(selector)].filter((one) =>
        one.checkVisibility({ visibilityProperty: true }),
      )
    const words = (element: Element) => element.textContent.trim() || element.ariaLabel
    const levelOf = (window: HTMLElement) =>
      Number(getComputedStyle(window.closest('.el-overlay') ?? window).zIndex)
    const onTop = () =>
      all(document, '.el-dialog, .el-drawer, .el-message-box')
        .sort((one, other) => levelOf(one) - levelOf(other))
        .at(-1) ?? document

    const told: string[] = []
    new MutationObserver((changes) => {
      for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes]))
        if (node instanceof HTMLElement && node.matches('.el-message')) told.push(node.textContent.trim())
    }).observe(document, { childList: true, subtree: true })

    addEventListener('DOMContentLoaded', () => {
      // These would take time that nobody lets go by.
      const style = '*, ::before, ::after { transition: none !important; animation: none !important }'
      document.head.append(Object.assign(document.createElement('style'), { textContent: style }))
    })

    window.course = {
      spot(selector, which = 0) {
        const found = all(onTop(), selector)
        const element = typeof which === 'number' ? found[which] : found.find((one) => words(one) === which)
        if (!element) return undefined
        element.scrollIntoView({ block: 'nearest' })
        const { x, y, width, height } = element.getBoundingClientRect()
        const place = { x: x + Math.min(width / 2, 40), y: y + height / 2 }
        const there = document.elementFromPoint(place.x, place.y)
        // The editor of a cell lies over it.
        const around = element.closest('.lines') ?? element
        return there && (around.contains(there) || there.contains(element)) ? place : undefined
      },
      question: () => all(document, '.el-message-box')[0]?.textContent.trim(),
      isBusy: () =>
        window.time.isWaiting() || Boolean((Reflect.get(window, 'openMasks') as [] | undefined)?.length),
      told: () => told.splice(0),
    }
  })
