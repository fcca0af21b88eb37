import type { Page } from 'playwright-core'

/** Where a field stands: in the head, in a line that is shown as a card, or in a cell of a grid. */
export type Place = 'head' | 'cards' | 'cells'

export interface Box {
  place: Place
  /** Counted from 0. */
  line: number
  field: string
  /** What its elements say. */
  shown: Shown
  /** What the page holds for it. */
  held: unknown
}

export interface Shown {
  text: string
  /** Of marks that can be ticked. */
  ticked?: string[]
}

/** Something in a field that can be clicked. */
export interface Handle {
  name: string
  x: number
  y: number
}

interface Entries {
  /** The form itself, also while a dialog lies over it. */
  host(): unknown
  boxes(): Box[]
  handles(place: Place, line: number, field: string): Handle[]
  /** What open panels offer. */
  offered(): Handle[]
  lines(place: Place): number
  /** What stands in the editor of a cell, which lies over it. */
  typed(line: number, field: string): string | null
  /** Where somebody has clicked or typed, as “place.line.field”, or “cells” alone for blocks of them. */
  touched: Set<string>
  /** The last messages, boxes and masks, with the time of their coming. */
  told: string[]
  /** Where a button of the form is, after it has come into view. */
  button(name: string): { x: number; y: number } | null
  /** Whether something lies over the form that asks for an answer. */
  isAsked(): boolean
  /** Agrees to questions and closes dialogs until nothing lies over the form, and gives their texts. */
  answer(): Promise<string[]>
}

declare global {
  interface Window {
    entries: Entries
  }
}

/** Makes `window.entries`, which reads a form with all inputs as its user sees it. */
export const addEntries = (page: Page, cells: readonly string[]) =>
  page.addInitScript((columns) => {
    const all = (element: ParentNode | undefined, selector: string) => [
      ...(element?.querySelectorAll<HTMLElement>(selector) ?? []),
    ]
    const isSeen = (element: HTMLElement) => {
      const { width, height } = element.getBoundingClientRect()
      return width > 4 && height > 4 && element.checkVisibility({ visibilityProperty: true })
    }
    const words = (element?: Element | null) => (element?.textContent ?? '').replaceAll('\u00a0', ' ').trim()

    const fields = () => [
      ...new Set(all(document, '.entry').map(({ className }) => /entry (\w+)/.exec(className)?.[1] ?? '')),
    ]
    const questions = () => all(document, '.el-message-box, .el-dialog').filter(isSeen)
    const lines = () =>
      all(document, '.cells tbody tr:not(.gap)').filter((line) => line.querySelector('td.value'))

    function elementOf(place: Place, line: number, field: string): HTMLElement | undefined {
      if (place === 'cells') return all(lines()[line], 'td.value')[columns.indexOf(field)]
      const found = all(document, `.entry.${field}`)
      return place === 'head' ? found[0] : found[line + 1]
    }

    /** Most inputs say it by themselves, the kit's larger ones by their parts. */
    function shownIn(element: HTMLElement): Shown {
      const moved = all(element, '.el-transfer-panel').at(-1)
      if (moved) return { text: '', ticked: all(moved, '.el-transfer-panel__item').map(words) }
      const marks = all(element, 'input[type=checkbox], input[type=radio]') as HTMLInputElement[]
      if (marks.length) {
        const ticked = marks.filter(({ checked }) => checked)
        return { text: '', ticked: ticked.map((mark) => words(mark.closest('label')) || 'yes') }
      }
      const code = element.querySelector('.view-lines')
      const written = element.querySelector('.ql-editor, .reading')
      if (code ?? written) return { text: words(code ?? written) }
      const measure = element.querySelector('[aria-valuenow]')
      if (measure) return { text: measure.getAttribute('aria-valuenow') ?? '' }
      const input = all(element, 'input:not([type=color]), textarea')[0] as HTMLInputElement | undefined
      // Cells may end with a new line.
      if (!input) return { text: element.textContent }
      // A slider stands somewhere also where there is no number yet.
      const figure = element.querySelector('output')
      return { text: !figure || words(figure) === input.value ? input.value : words(figure) }
    }

    const handleOf = (element: HTMLElement): Handle => {
      const { x, y, width, height } = element.getBoundingClientRect()
      const kind = element.getAttribute('type') ?? element.getAttribute('role') ?? element.localName
      const name = words(element.closest('label, button, li, td, [role=option]') ?? element).slice(0, 20)
      // Text boxes are entered behind their text.
      const isText = element.matches('input:not([type]), input[type=text], textarea')
      return {
        name: name || kind,
        x: x + (isText ? width * 0.7 : width / 2),
        y: y + Math.min(height / 2, 40),
      }
    }

    const openTo = `input:not([type=color], :disabled), textarea, button:not(:disabled), [contenteditable=true],
      .el-rate__item, .el-transfer-panel__item, .view-lines`

    type Record = Readonly<{ [name: string]: unknown }>
    interface Host {
      formid: string
      data: Record
      /** What a list is searched for. */
      filterdata: Record
      tbrefs: { cells: { editedCell?: { row: Record; field: string } } }
      parent: Host | null
    }
    /** The list of a look-up may open at any time, and is the active one then. */
    function host(): Host {
      let found = Reflect.get(window, 'activehost') as Host
      while (found.parent) found = found.parent
      return found
    }
    const record = () => (host().formid === 'entry_list' ? host().filterdata : host().data)
    const editedCell = () => host().tbrefs.cells.editedCell
    const editedLine = () =>
      (record().cells as Record[]).findIndex(
        ({ sys_zolvaguid }) => sys_zolvaguid === editedCell()?.row.sys_zolvaguid,
      )

    const told: string[] = []
    new MutationObserver((changes) => {
      for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes])) {
        if (!(node instanceof HTMLElement)) continue
        const box = node.matches('.el-message, .el-notification, .el-overlay')
          ? node
          : node.querySelector('.el-message, .el-notification, .el-message-box, .el-dialog')
        if (box) told.push(`${Math.round(performance.now())} ${words(box).slice(0, 120)}`)
      }
      told.splice(0, told.length - 30)
    }).observe(document, { childList: true, subtree: true })

    const touched = new Set<string>()
    function touch(event: Event): void {
      const { target, type } = event
      if (!(target instanceof Element) || ('key' in event && event.key === 'Tab')) return
      const entry = target.closest('.entry')
      const cell = target.closest('td.value')
      if (entry) {
        const field = /entry (\w+)/.exec(entry.className)?.[1] ?? ''
        const place = all(document, `.entry.${field}`).indexOf(entry as HTMLElement)
        touched.add(place ? `cards.${place - 1}.${field}` : `head.0.${field}`)
      } else if (target.closest('.cell-editor') && type !== 'paste') {
        touched.add(`cells.${editedLine()}.${editedCell()?.field}`)
      } else if (cell && type !== 'paste' && type !== 'keydown') {
        const line = lines().findIndex((one) => one.contains(cell))
        touched.add(`cells.${line}.${columns[all(lines()[line], 'td.value').indexOf(cell as HTMLElement)]}`)
      } else if (target.closest('.cells')) touched.add('cells')
    }
    for (const type of ['pointerdown', 'input', 'change', 'keydown', 'paste'])
      addEventListener(type, touch, true)

    window.entries = {
      host,
      told,
      touched,
      boxes() {
        const data = record()
        const read = (place: Place, line: number, field: string, row: Record | undefined): Box[] => {
          const element = elementOf(place, line, field)
          // Who looks for something in a transfer list sees that alone.
          const searches = all(element, '.el-transfer-panel__filter input') as HTMLInputElement[]
          if (searches.some(({ value }) => value)) return []
          return element ? [{ place, line, field, shown: shownIn(element), held: row?.[field] ?? null }] : []
        }
        const rows = (place: Place) => (data[place] ?? []) as Record[]
        return [
          ...fields().flatMap((field) => read('head', 0, field, data)),
          ...rows('cards').flatMap((row, line) =>
            fields().flatMap((field) => read('cards', line, field, row)),
          ),
          ...lines().flatMap((_line, line) =>
            columns.flatMap((field) => read('cells', line, field, rows('cells')[line])),
          ),
        ]
      },
      handles(place, line, field) {
        const element = elementOf(place, line, field)
        if (!element) return []
        element.scrollIntoView({ block: 'nearest' })
        return (place === 'cells' ? [element] : all(element, openTo)).filter(isSeen).map(handleOf)
      },
      offered() {
        const panels = all(document, '.pop-panel, .el-popper, .cell-editor [role=radiogroup]').filter(isSeen)
        const parts = '[role=option], .el-cascader-node, button:not(:disabled), td, input'
        return panels.flatMap((panel) => all(panel, parts).filter(isSeen).map(handleOf))
      },
      lines: (place) =>
        place === 'head'
          ? 1
          : place === 'cells'
            ? lines().length
            : all(document, '.entry').length / fields().length - 1,
      // Arrows may have led to another line.
      typed: (line, field) =>
        editedCell()?.field === field && editedLine() === line
          ? (document.querySelector<HTMLInputElement>('.cell-editor input')?.value ?? null)
          : null,
      button(name) {
        const found = all(document, 'button').find((one) => words(one) === name && isSeen(one))
        found?.scrollIntoView({ block: 'nearest' })
        return found ? handleOf(found) : null
      },
      isAsked: () => questions().length > 0,
      async answer() {
        const answered = new Map<Element, string>()
        for (let open; (open = questions()).length;) {
          for (const question of open.filter((one) => !answered.has(one))) {
            answered.set(question, words(question).slice(0, 40))
            all(question, '.el-message-box__btns .el-button--primary, .el-dialog__headerbtn')[0]?.click()
          }
          // They leave slowly.
          await new Promise(requestAnimationFrame)
        }
        return [...answered.values()]
      },
    }
  }, cells)
