import type { Page } from 'playwright-core'
import type { Handle } from '../entries/boxes'

interface Widgets {
  /** Some place in a control, in percent of its size, and what can be taken hold of in it. */
  handles(index: number, place: readonly [number, number]): Handle[]
  /** Each text, value and picture of a control with its place in it. */
  shown(index: number): string[]
  /** The data that the page holds. */
  held(): string[]
  /** What lies over the page and can be closed. */
  layers(): string[]
  /** Agrees to a question, or closes what has a button for that. */
  answer(): void
}

declare global {
  interface Window {
    widgets: Widgets
  }
}

/** Makes `window.widgets`, which reads the controls of a page that are marked by `case-` and their place. */
export const addWidgets = (page: Page) =>
  page.addInitScript(() => {
    const all = (element: ParentNode | null, selector: string) => [
      ...(element?.querySelectorAll<HTMLElement>(selector) ?? []),
    ]
    const isSeen = (element: Element) => {
      const { width, height } = element.getBoundingClientRect()
      return (
        width > 4 &&
        height > 4 &&
        element.checkVisibility({ visibilityProperty: true, opacityProperty: true })
      )
    }
    const controlAt = (index: number) => document.querySelector(`.case-${index}`)
    const words = (element: Element) => (element.textContent ?? '').trim().slice(0, 20)
    const parts = `a, button, input, textarea, td, th, li, summary, [role], [tabindex], [draggable=true], [contenteditable],
      svg :is(rect, path, circle)`

    window.widgets = {
      handles(index, [right, down]) {
        const control = controlAt(index)
        if (!control) return []
        control.scrollIntoView({ block: 'center' })
        const { x, y, width, height } = control.getBoundingClientRect()
        // Parts may stand beyond the edge of their control.
        const isInSight = (handle: Handle) => control.contains(document.elementFromPoint(handle.x, handle.y))
        const found = all(control, parts)
          .filter(isSeen)
          .map((part) => {
            const box = part.getBoundingClientRect()
            const name = `${part.getAttribute('role') ?? part.localName} ${words(part)}`
            return { name, x: box.x + box.width / 2, y: box.y + box.height / 2 }
          })
        const place = { name: 'some place', x: x + (right * width) / 100, y: y + (down * height) / 100 }
        return [place, ...found].filter(isInSight)
      },
      shown(index) {
        const control = controlAt(index)
        const from = control?.getBoundingClientRect()
        if (!control || !from) return []
        return all(control, '*').flatMap((element) => {
          const own = [...element.childNodes]
            .filter((node) => node instanceof Text)
            .map(({ data }) => data.trim())
          const text = own.join('') || (element as HTMLInputElement).value
          if (!text || !isSeen(element)) return []
          let { x, y } = element.getBoundingClientRect()
          // Whoever scrolls changes nothing.
          for (let one = element.parentElement; one && control.contains(one); one = one.parentElement) {
            x += one.scrollLeft
            y += one.scrollTop
          }
          return [`${text} at ${Math.round(x - from.x)}, ${Math.round(y - from.y)}`]
        })
      },
      held() {
        const { data, remotedata } = Reflect.get(window, 'activehost') as Record<string, unknown>
        const around: unknown[] = []
        const text = JSON.stringify([data, remotedata], function (this: unknown, _key, value: unknown) {
          if (typeof value !== 'object' || !value) return value
          while (around.length && around.at(-1) !== this) around.pop()
          if (around.includes(value)) return '…'
          around.push(value)
          return value
        })
        return text.split(/(?<=[,[{])/)
      },
      layers: () =>
        all(document, '.el-overlay, dialog[open], .pop-panel, .el-popper:not([role=tooltip]), [popover]')
          .filter((layer) => isSeen(layer) || all(layer, '*').some(isSeen))
          .map((layer) => `${layer.className} ${words(layer)}`),
      answer: () =>
        all(
          document,
          '.el-message-box__btns .el-button--primary, .el-dialog__headerbtn, .el-drawer__close-btn',
        )
          .findLast(isSeen)
          ?.click(),
    }
  })
