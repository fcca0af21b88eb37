import type { BrowserContext } from 'playwright-core'

/** What the reader of an order sees. */
export interface Seen {
  /** Of the stored record; none for a new one. */
  key: string
  state: 'browse' | 'add' | 'edit'
  head: Record<string, unknown>
  rows: Record<string, unknown>[]
}

export interface Spot {
  x: number
  y: number
}

interface Course {
  seen(): Seen
  /** In the window on top. Nothing where somebody can't click it now. */
  button(text: string): Spot | undefined
  /** On the approval card. */
  decision(text: string): Spot | undefined
  /** The box to tick for a row of a reference window. */
  offered(code: string): Spot | undefined
  input(field: string): Spot | undefined
  cell(row: number, field: string): Spot | undefined
  tick(row: number): Spot | undefined
  /** The first one; -1 is none. */
  ticked(): number
  /** Whether a dialog or drawer lies over the page. */
  isCovered(): boolean
  /** What has to be answered first, and where. */
  question(): { text: string; yes?: Spot; no?: Spot } | undefined
  /** The × of the dialog or drawer on top. */
  closer(): Spot | undefined
  isBusy(): boolean
  /** All messages since the last call. */
  told(): string[]
  paste(text: string): void
}

declare global {
  interface Window {
    course: Course
  }
}

/** Makes `window.course`, by which somebody reads the form on top and finds their way there. */
export const addCourse = (context: BrowserContext, columns: readonly string[]) =>
  context.addInitScript((fields) => {
    interface Host {
      mainid: string
      formid: string
      vostate: Seen['state']
      data: Record<string, unknown> & { keyid: string; lines: Record<string, unknown>[] }
    }
    const host = () => Reflect.get(window, 'activehost') as Host
    const root = (): ParentNode => document.getElementById(`div_${host().mainid}`) ?? document
    const all = (place: ParentNode, selector: string) => [...place.querySelectorAll<HTMLElement>(selector)]
    const words = (element: Element) => element.textContent.trim()

    function spot(element?: HTMLElement, around = element): Spot | undefined {
      if (!element || !around) return undefined
      element.scrollIntoView({ block: 'nearest' })
      const { x, y, width, height } = element.getBoundingClientRect()
      const place = { x: x + Math.min(width / 2, 40), y: y + height / 2 }
      const there = document.elementFromPoint(place.x, place.y)
      return width && there && (around.contains(there) || there.contains(element)) ? place : undefined
    }
    const isSeen = (element: HTMLElement) => element.checkVisibility({ visibilityProperty: true })
    /** The newest dialog or drawer. */
    const over = () =>
      all(document, '.el-dialog, .el-drawer')
        .filter(isSeen)
        .sort((one, other) => levelOf(one) - levelOf(other))
        .at(-1)
    const levelOf = (element: HTMLElement) =>
      Number(getComputedStyle(element.closest('.el-overlay') ?? element).zIndex)
    const box = () => all(document, '.el-message-box').find(isSeen)

    const lines = () => all(root(), '.lines tbody tr:not(.gap)')

    const told: string[] = []
    new MutationObserver((changes) => {
      for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes]))
        if (node instanceof HTMLElement && node.matches('.el-message')) told.push(words(node))
    }).observe(document, { childList: true, subtree: true })

    addEventListener('DOMContentLoaded', () => {
      // These would take time that nobody lets go by.
      const style = '*, ::before, ::after { transition: none !important; animation: none !important }'
      document.head.append(Object.assign(document.createElement('style'), { textContent: style }))
    })

    window.course = {
      seen() {
        const { vostate, data } = host()
        const { lines, ...head } = data
        const texts = Object.entries(head).filter(([, value]) => typeof value !== 'object')
        return {
          key: data.keyid,
          state: vostate,
          head: Object.fromEntries(texts),
          rows: (lines ?? []).map((line) => ({ ...line })),
        }
      },
      button: (text) =>
        spot(
          all(over() ?? document, 'button').find(
            (one) => (words(one) || one.ariaLabel) === text && isSeen(one),
          ),
        ),
      decision: (text) =>
        spot(all(over() ?? document, '.card_approve label').find((one) => words(one) === text)),
      offered(code) {
        const lines = all(over() ?? document, 'tbody tr').filter((line) =>
          all(line, 'td').some((cell) => words(cell) === code),
        )
        return spot(lines.flatMap((line) => all(line, 'input[type=checkbox]'))[0])
      },
      input: (field) => spot(all(root(), `.entry.${field} input:read-write`).find(isSeen)),
      cell(row, field) {
        const [table] = all(root(), '.lines')
        const line = lines()[row]
        // Its editor lies over it.
        return line && spot(all(line, 'td.value')[fields.indexOf(field)], table)
      },
      tick: (row) => spot(lines().flatMap((line) => all(line, 'input[type=checkbox]'))[row]),
      ticked: () => lines().findIndex((line) => line.querySelector('input:checked')),
      question() {
        const asked = box()
        if (!asked) return undefined
        const [yes] = all(asked, '.el-message-box__btns .el-button--primary')
        const no = all(asked, '.el-message-box__btns button').find((one) => one !== yes && isSeen(one))
        return { text: words(asked), yes: spot(yes), no: spot(no) }
      },
      isCovered: () => Boolean(over()),
      closer: () => spot(all(over() ?? document, '.el-dialog__headerbtn, .el-drawer__close-btn')[0]),
      isBusy: () =>
        window.time.isWaiting() || Boolean((Reflect.get(window, 'openMasks') as [] | undefined)?.length),
      told: () => told.splice(0),
      paste(text) {
        const clipboardData = new DataTransfer()
        clipboardData.setData('text/plain', text)
        const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
        document.activeElement?.dispatchEvent(event)
      },
    }
  }, columns)
