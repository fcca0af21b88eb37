/*
 * Walks over the controls of a page with mouse, keyboard, touch and wheel, and collects in words
 * what goes wrong. A visit asks the page, through `window.widgets`, what can be taken hold of,
 * does a few random acts there and then closes whatever has opened. Acts that should change
 * nothing are framed by two looks at the control and at the data of the page, and a lasting
 * difference is a fault. Faults gather in one list, each with the acts that led to it, until the
 * caller takes them out. The page must have been given `window.widgets` before a visit begins.
 */
import type { Handle } from '../entries/boxes'
import { Walker } from '../entries/walker'
import { compose } from '../hands'

/** What hands do that changes nothing. */
const idle = ['give up a drag of', 'drag out of the window', 'swipe over']
/**
 * Clicks stand here twice to come up more often: they take two of the ten places.
 */
const ways = [
  'click',
  'click',
  'double-click',
  'tap',
  'press keys at',
  'give up a word in',
  'go back from',
  ...idle,
]
const keys = ['Escape', 'ArrowDown', 'ArrowUp', 'ArrowLeft', 'ArrowRight', 'Enter', 'Tab']

/** Somebody who does at random to widgets whatever hands can do, and notes it in words. */
export class WidgetWalker extends Walker {
  readonly faults: string[] = []

  /**
   * The call is sent as source text, so arguments have to be written into it as literals, as in
   * `widgets.shown(3)`.
   */
  private ask<Answer>(call: string): Promise<Answer> {
    return this.page.evaluate<Answer>(`widgets.${call}`)
  }

  tell(...lines: readonly string[]): void {
    // The last six acts follow the message, as a fault often stems from something done before the
    // latest act. An act must therefore be noted before it is tried.
    this.faults.push([...lines, ...this.acts.slice(-6).map(({ text }) => text)].join('\n    '))
  }

  /** What is late has some time to come. */
  private async soon(test: () => Promise<boolean>, patience = 30): Promise<boolean> {
    // With the usual patience this waits some 1.5 seconds, 30 times 50 ms, besides what the tests
    // themselves take.
    for (let tries = 0; tries < patience; tries++) {
      if (await test()) return true
      await this.page.waitForTimeout(50)
    }
    return false
  }

  /** Does something to a widget, and looks whether all is well after it. */
  async use(index: number, name: string): Promise<void> {
    for (let count = 1 + this.below(3); count; count--) {
      // Asked anew before each act, because the one before may have moved, opened or removed
      // parts.
      const handles = await this.ask<Handle[]>(`handles(${index}, [${this.below(100)}, ${this.below(100)}])`)
      const [place] = handles
      // Nothing of the control can be reached: it is gone, or something covers all its places.
      if (!place) return
      // One time in four the first handle is taken outright. That is the random place, unless it
      // was out of sight and a part has moved up to be first.
      const handle = this.below(4) ? this.pick(handles) : place
      const way = this.pick(ways)
      this.note(`${name}: ${way} ${handle.name} at ${Math.round(handle.x)}, ${Math.round(handle.y)}`)
      if (idle.includes(way)) await this.idle(index, way, handle)
      else await this.act(way, handle)
    }
    await this.leave()
  }

  /** What a widget shows and the page holds while nobody touches them. */
  private async look(index: number): Promise<string[]> {
    // Hovering and focus change how controls look, so both are taken away before anything is read.
    await this.page.mouse.move(0, 0)
    await this.page.evaluate(
      () => document.activeElement instanceof HTMLElement && document.activeElement.blur(),
    )
    return [...(await this.ask<string[]>(`shown(${index})`)), ...(await this.ask<string[]>('held()'))]
  }

  /** Something that leaves the widget and its data as they were. */
  private async idle(index: number, way: string, handle: Handle): Promise<void> {
    // Pictures that are larger than their box go along with the pointer.
    const isPlaced = way !== 'drag out of the window'
    const look = async () => {
      const seen = await this.look(index)
      // Cuts the place off, so “red at 10, 20” becomes “red”, and sorts, since the order may
      // follow the places.
      return isPlaced ? seen : seen.map((one) => one.replace(/ at [-\d]+, [-\d]+$/, '')).sort()
    }
    let before: string[] = []
    let after = await look()
    // Calm means that two looks with 100 ms between them agree. `before` then holds the state that
    // the act is measured against.
    const isCalm = async () => {
      before = after
      await this.page.waitForTimeout(100)
      after = await look()
      return after.join() === before.join()
    }
    // The act is done even where calm never comes, but then no comparison follows, as a difference
    // would prove nothing.
    const isStill = await this.soon(isCalm)
    await this.act(way, handle)
    // Some go on by themselves, and a box that is entered may open.
    if (!isStill || (await this.readBox()) !== null) return
    // Each try looks again and leaves its result in `after`, which the report below uses. A change
    // that goes back in time is no fault.
    const isSame = async () => (after = await look()).join() === before.join()
    if (await this.soon(isSame)) return
    const last = after
    // Some show something else every three seconds.
    if (!(await this.soon(async () => (await look()).join() !== last.join(), 80)))
      this.tell('It has changed something:', ...difference(before, after))
  }

  private async act(way: string, { x, y }: Handle): Promise<void> {
    const { mouse, keyboard } = this.page
    switch (way) {
      case 'click':
        return mouse.click(x, y)
      case 'double-click':
        return mouse.dblclick(x, y)
      case 'tap': {
        // Touch is made through the browser's own protocol. The session is opened for one tap and
        // let go again.
        const browser = await this.page.context().newCDPSession(this.page)
        await browser.send('Input.synthesizeTapGesture', { x, y, gestureSourceType: 'touch' })
        return browser.detach()
      }
      case 'press keys at':
        await mouse.click(x, y)
        for (let count = 1 + this.below(4); count; count--) {
          const key = this.pick(keys)
          this.note(key)
          // Escape takes the longer way, which also checks that no more than one layer closes.
          if (key === 'Escape') await this.escape()
          else await keyboard.press(key)
        }
        return
      case 'go back from':
        return this.page.evaluate(() => history.back())
      case 'swipe over':
        await mouse.move(x, y)
        // Ten turns of 8 down and ten of 8 up add up to nothing, so a scrolled box should end
        // where it began.
        for (let step = 0; step < 20; step++) await mouse.wheel(0, step < 10 ? 8 : -8)
        return
      case 'give up a word in':
        await mouse.click(x, y)
        return this.giveUpWord()
      // Both kinds of drag end up here. One lets go beyond the corner of the window, the other
      // presses Escape while the button is still down.
      default: {
        const isOut = way === 'drag out of the window'
        await mouse.move(x, y)
        await mouse.down()
        await mouse.move(x + 40 - this.below(80), y + 40 - this.below(80), { steps: 4 })
        if (isOut) await mouse.move(-20, -20, { steps: 2 })
        else await keyboard.press('Escape')
        await mouse.up()
      }
    }
  }

  /** What stands in the box that has the keyboard, if there is one. */
  private readBox(): Promise<string | null> {
    // An empty box gives an empty text, and null means that no box has the keyboard. Callers
    // depend on that difference.
    return this.page.evaluate(() => {
      const box = document.activeElement as HTMLInputElement
      return box.matches('input, textarea, [contenteditable=true]') ? box.value || box.textContent : null
    })
  }

  private async giveUpWord(): Promise<void> {
    const before = await this.readBox()
    if (before === null) return
    await compose(this.page, 'song la')
    if (!(await this.soon(async () => (await this.readBox()) === before)))
      this.tell(`A word that was given up has left “${await this.readBox()}” in place of “${before}”`)
  }

  /** Closes one thing, if there is any. */
  private async escape(): Promise<boolean> {
    const before = await this.ask<string[]>('layers()')
    await this.page.keyboard.press('Escape')
    if (!before.length) return false
    const left = async () => (await this.ask<string[]>('layers()')).length
    // Layers may fade out slowly, so this waits until there are fewer than before.
    const isClosed = await this.soon(async () => (await left()) < before.length)
    // Gives a second layer time to close as well. Of three layers two may be left; if only one is,
    // the fault is told.
    await this.page.waitForTimeout(300)
    if ((await left()) < before.length - 1) this.tell('One Escape has closed more than one:', ...before)
    return isClosed
  }

  /** Closes what lies over the page. */
  private async leave(): Promise<void> {
    // Escape is tried first, and the button of the layer when that closes nothing. From the sixth
    // round on, a layer that Escape doesn't close is told and left, so the loop can't run forever.
    for (let tries = 0; (await this.ask<string[]>('layers()')).length; tries++) {
      if (await this.escape()) continue
      await this.ask('answer()')
      if (tries < 5) continue
      this.tell('It stays open:', ...(await this.ask<string[]>('layers()')))
      break
    }
    const isFree = () => this.page.evaluate<boolean>('!window.openMasks?.length')
    if (!(await this.soon(isFree))) this.tell('The page stays masked')
  }
}

function difference(before: readonly string[], after: readonly string[]): string[] {
  // At most five lines that went and five that came are given, to keep a fault readable.
  const gone = before.filter((one) => !after.includes(one)).map((one) => `- ${one}`)
  const come = after.filter((one) => !before.includes(one)).map((one) => `+ ${one}`)
  return [...gone.slice(0, 5), ...come.slice(0, 5)]
}
