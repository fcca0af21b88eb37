import type { Page } from 'playwright-core'
import { compose, paste } from '../hands'
import type { Handle, Place } from './boxes'

/** Numbers from 0 to 1 that are the same again for the same seed. */
export function randomFrom(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

/** What people write into a field, by the beginning of its name. */
const words: readonly (readonly [RegExp, readonly string[]])[] = [
  [/^number/, ['9', '0.9', '12.5', '-3', '1,234.5', 'x', '0', '99']],
  [/^date/, ['2027-01-05', '2026/2/30', '20270105', '1', 'x', '2027-3-4 9:05']],
  [/^time/, ['9:05', '0905', '25:00', '1', '12:30:45']],
  [/^refer/, ['1', '10', 'D1', 'x']],
  [/^color/, ['#a1b2c3', 'red', 'x', ' ']],
  [/^transfer/, ['North', 'So', 'x', ' ']],
  [/./, ['abc', 'Day, short', '合格', '0012', '<b>&amp; "x"', '#a1b2c3', ' ']],
]

const keys = [
  'Backspace',
  'Delete',
  'ArrowUp',
  'ArrowUp',
  'ArrowDown',
  'ArrowLeft',
  'Control+a',
  'Escape',
  'Enter',
]
const exits = ['Tab', 'Tab', 'Enter', 'Shift+Tab', 'Escape']

const fail = (name: string): never => {
  throw new Error(`There is no button “${name}”`)
}

/** Somebody who does at random whatever can be done to a field, and notes it in words. */
export class Walker {
  /** What was done since the page was opened, and to which field. */
  readonly acts: { field: string; text: string }[] = []

  constructor(
    protected readonly page: Page,
    protected random: () => number,
  ) {}

  /** What there is in another order. */
  shuffled<Item>(items: readonly Item[]): Item[] {
    const left = [...items]
    return items.flatMap(() => left.splice(this.below(left.length), 1))
  }

  below(limit: number): number {
    return Math.floor(this.random() * limit)
  }

  pick<Item>(items: readonly Item[]): Item {
    return items[this.below(items.length)] as Item
  }

  note(text: string, field = ''): void {
    this.acts.push({ field, text })
  }

  /** What has to do with these fields, from the first act on one of them. */
  actsOn(fields: readonly string[]): string[] {
    const first = this.acts.findIndex(({ field }) => fields.includes(field))
    const since = first < 0 ? this.acts.slice(-5) : this.acts.slice(first)
    return since.filter(({ field }) => !field || fields.includes(field)).map(({ text }) => text)
  }

  /** Presses a button of the form until that has led on. Look-ups may bring up their dialogs at any time. */
  async press(name: string, goal: string): Promise<void> {
    this.note(name)
    for (let tries = 0; tries < 10; tries++) {
      await this.answer()
      // Records may be longer than the window. A button that has led on may be gone.
      const place = await this.page.evaluate<{ x: number; y: number } | null>(`entries.button('${name}')`)
      if (place) await this.page.mouse.click(place.x, place.y)
      else if (!tries) fail(name)
      const isThere = this.page.waitForFunction(`entries.isAsked() || (${goal})`, undefined, {
        timeout: 3000,
      })
      await isThere.catch(() => undefined)
      await this.answer()
      if (await this.page.evaluate(goal)) return
    }
    if (process.env.WALK_LOG) await this.page.screenshot({ path: process.env.WALK_LOG + '.png' })
    const told = await this.page.evaluate<string[]>('entries.told')
    throw new Error(
      `“${name}” leads nowhere: ${[await this.page.evaluate<string>('const host = entries.host(); JSON.stringify([host.vostate, host.saving, host.outdated, host.savtimer, host.pending.rejections, host.pending.lost.map(({target, field}) => [field, target[field]]), document.activeElement.outerHTML.slice(0, 300), performance.now()])'), ...told, ...this.acts.map(({ text }) => text)].join('\n    ')}`,
    )
  }

  async answer(): Promise<void> {
    for (const text of await this.page.evaluate<string[]>('entries.answer()')) this.note(`answer “${text}”`)
  }

  /** What lists in dialogs offer is taken at times; all others are closed by `answer`. */
  private async pickRow(): Promise<void> {
    const rows = this.page.locator('.el-dialog tbody tr:not(.gap)').filter({ visible: true })
    const isThere = await rows
      .first()
      .waitFor({ timeout: 600 })
      .then(
        () => true,
        () => false,
      )
    if (!isThere || !this.below(3)) return
    const row = this.below(Math.min(3, await rows.count()))
    const text = (
      await rows
        .nth(row)
        .innerText()
        .catch(() => '')
    ).trim()
    this.note(`row “${text}” of the list`)
    await rows
      .nth(row)
      .dblclick({ timeout: 2000 })
      .catch(() => this.note('(it could not be clicked)'))
    await this.page.waitForTimeout(100)
  }

  /** A few cells from a spreadsheet, into the cell that has the keyboard. */
  private async pasteBlock(): Promise<string> {
    const word = () =>
      this.pick(['1', '10', 'na', '合格', 'D1', 'x', '', '0.125', '2027-1-5', '9:05', '是', 'a"b'])
    const text = Array.from({ length: 1 + this.below(3) }, () =>
      Array.from({ length: 2 + this.below(4) }, word).join('\t'),
    ).join('\n')
    await paste(this.page, text)
    return text
  }

  /** Into a field, something there, and mostly out again. */
  async visit(
    place: Place,
    line: number,
    field: string,
    beforeLeaving: () => Promise<void>,
  ): Promise<string> {
    const { mouse, keyboard } = this.page
    const done: string[] = []
    const handlesIn = (call: string) => this.page.evaluate<Handle[]>(`entries.${call}`)
    const click = async (handles: readonly Handle[]) => {
      const { name, x, y } = this.pick(handles)
      done.push(`click ${name}`)
      await mouse.click(x, y)
    }
    const press = async (key: string) => {
      done.push(key)
      await keyboard.press(key)
    }

    const handles = await handlesIn(`handles('${place}', ${line}, '${field}')`)
    if (!handles.length) return ''
    const type = async (text: string) => {
      done.push(`type ${JSON.stringify(text)}`)
      await keyboard.type(text)
    }

    const giveUpWord = async (by?: 'Mac' | 'Safari') => {
      done.push(`give up a word${by ? ` by Escape on ${by}` : ''}`)
      await compose(this.page, 'li', '', by && { key: 'Escape', browser: by })
    }
    /** What hands do beside the keys that are meant. */
    const slips: (() => Promise<unknown>)[] = [
      () => giveUpWord(),
      () => giveUpWord('Mac'),
      () => giveUpWord('Safari'),
      () => mouse.wheel(0, 50),
      () => click(handles),
    ]

    await click(handles)
    if (!this.below(3)) await this.pick(slips)()
    if (place === 'cells' && !this.below(12)) {
      const pasted = await this.pasteBlock()
      // It belongs to all of them.
      this.note(`paste at ${field} in ${place}, line ${line + 1}: ${JSON.stringify(pasted)}`)
      return 'paste'
    }
    const text = () => this.pick(words.find(([name]) => name.test(field))?.[1] ?? [])
    // Common slips and corrections come more often than chance would have it.
    const manner = this.below(4)
    if (manner === 0) {
      await type('1')
      await press('Backspace')
    } else if (manner === 1) {
      await type(text())
      await press(this.pick(['ArrowUp', 'ArrowDown']))
    } else {
      for (let count = 1 + this.below(4); count; count--) {
        const way = this.below(4)
        const offered = way ? [] : await handlesIn('offered()')
        if (offered.length) await click(offered)
        else if (way < 2) await press(this.pick(keys))
        else await type(text())
      }
    }
    await beforeLeaving()
    if (this.below(3)) await press(this.pick(exits))
    else if (this.below(2)) await click([{ name: 'beside it', x: 1790, y: 10 }])
    this.note(`${field} in ${place}, line ${line + 1}: ${done.join(', ')}`, field)
    if (field.startsWith('refer')) await this.pickRow()
    return done.at(-1) ?? ''
  }
}
