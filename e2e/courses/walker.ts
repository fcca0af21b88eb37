import type { Page } from 'playwright-core'
import { randomFrom } from '../entries/walker'
import { products } from './company'
import { copyOf, emptyOrder, enterCell, enterHead, isBlank, read, type Order } from './model'
import type { Seen, Spot } from './page'
import type { Line } from './time'

/** A step knows all that happens in it, so that others can be left out. */
export interface Step {
  act: string
  /** From 0 to 1: what is chosen. */
  picks: readonly number[]
  /** Milliseconds until the next one. */
  pause: number
  line: Line
}

/** What somebody believes to see in a window. */
interface Sheet {
  key: string
  /** By a save whose answer was lost, so that the page doesn't know it yet. */
  storedAs?: string
  isOpen: boolean
  order: Order
  isDraft?: boolean
  /** What it was when it was opened for editing. */
  before: string
}

const newSheet = (order = emptyOrder()): Sheet => ({ key: '', isOpen: true, order, before: '' })

export interface Storage {
  orders(): Map<string, Order>
  setPrice(product: string, price: number): void
}

/** Somebody who works on orders for a day, and remembers who has entered what into which of them: nothing of windows. */
export class Walker {
  readonly acts: string[] = []
  /** What has to be stored. */
  private readonly orders: Map<string, Order>
  private readonly prices = new Map(products.map(({ code, price }) => [code, price]))
  private readonly windows: { name: string; sheet: Sheet }[]
  private texts = 0

  constructor(
    private readonly page: Page,
    private readonly storage: Storage,
  ) {
    this.orders = storage.orders()
    this.windows = [{ name: 'page', sheet: this.sheetOf('order-1') }]
  }

  private get window() {
    return this.windows.at(-1) as (typeof this.windows)[number]
  }
  private get sheet(): Sheet {
    return this.window.sheet
  }
  private set sheet(sheet: Sheet) {
    this.window.sheet = sheet
  }

  private sheetOf(key: string): Sheet {
    return { key, isOpen: false, order: copyOf(this.orders.get(key) ?? emptyOrder()), before: '' }
  }

  private ask<Answer>(expression: string): Promise<Answer> {
    return this.page.evaluate<Answer>(expression)
  }
  private pass(time: number): Promise<void> {
    return this.ask(`time.pass(${time})`)
  }
  private seen(): Promise<Seen> {
    return this.ask('course.seen()')
  }

  /** Nothing when it can't be reached, however long somebody waits. */
  private async find(place: string): Promise<Spot | undefined> {
    for (let tries = 0; tries < 20; tries++) {
      const spot = await this.ask<Spot | undefined>(`course.${place}`)
      if (spot) return spot
      if (!(await this.ask('course.isBusy()'))) return undefined
      await this.pass(500)
    }
    return undefined
  }

  private async click(place: string): Promise<boolean> {
    const spot = await this.find(place)
    if (!spot) return false
    await this.page.mouse.click(spot.x, spot.y)
    // No hand is faster.
    await this.pass(50)
    return true
  }

  /** Waits until nothing is under way that others can see, and answers what is asked. */
  private async arrive(agrees: boolean): Promise<'agreed' | 'declined' | undefined> {
    let answer: 'agreed' | 'declined' | undefined
    let isQuiet = false
    for (let tries = 0; tries < 300; tries++) {
      await this.pass(100)
      const question = await this.ask<{ text: string; yes?: Spot; no?: Spot } | undefined>(
        'course.question()',
      )
      const spot = agrees ? question?.yes : (question?.no ?? question?.yes)
      if (question && spot) {
        this.note(`  ${question.text}: ${agrees ? 'yes' : 'no'}`)
        answer = agrees && !question.text.includes('已经是') ? 'agreed' : 'declined'
        await this.page.mouse.click(spot.x, spot.y)
      } else if (question || (await this.ask('course.isBusy()'))) isQuiet = false
      else if (isQuiet) return answer
      else {
        isQuiet = true
        // A box may be drawn by code that is still on its way.
        await this.page.waitForTimeout(10)
      }
    }
    throw new Error(`It never ends: ${JSON.stringify(await this.ask('course.question()'))}`)
  }

  private note(text: string): void {
    this.acts.push(text)
  }

  /** Begins something else in the window on top. */
  private async leave(name: string, agrees: boolean, next: () => Sheet | Promise<Sheet>): Promise<void> {
    if (!(await this.click(`button('${name}')`))) return
    this.note(name)
    const answer = await this.arrive(agrees)
    const { isOpen, order, before } = this.sheet
    const hasEntries = isOpen && read(order).join('\n') !== before
    if (answer === 'declined' || (hasEntries && !answer)) return
    this.sheet = await next()
  }

  private async type(place: string, text: string): Promise<boolean> {
    if (!(await this.click(place))) return false
    await this.page.keyboard.press('Control+a')
    await this.page.keyboard.type(text)
    await this.page.keyboard.press('Tab')
    return true
  }

  /** That row alone. */
  private async tick(row: number): Promise<boolean> {
    for (let ticked; (ticked = await this.ask<number>('course.ticked()')) >= 0;)
      await this.click(`tick(${ticked})`)
    return this.click(`tick(${row})`)
  }

  private readonly table: Record<string, (...picks: number[]) => Promise<void>> = {
    text: async (pick = 0) => {
      const field = ['address', 'remark', 'phone'][Math.floor(pick * 3)] ?? 'remark'
      const text = `t${++this.texts}`
      if (this.sheet.isOpen && (await this.type(`input('${field}')`, text))) {
        this.note(`${field}: ${text}`)
        enterHead(this.sheet.order, field, text)
      }
    },
    client: async (pick = 0) => {
      const code = pick < 0.5 ? 'C1' : 'C2'
      if (this.sheet.isOpen && (await this.type(`input('client')`, code))) {
        this.note(`client: ${code}`)
        enterHead(this.sheet.order, 'client', code)
      }
    },
    cell: async (pick = 0, place = 0, which = 0) => {
      if (!this.isFree) return
      const { rows } = await this.seen()
      const row = Math.floor(place * Math.min(rows.length, 4))
      const field = ['product', 'product', 'quantity', 'note'][Math.floor(pick * 4)] ?? 'product'
      const text =
        field === 'product'
          ? (products[Math.floor(which * products.length)]?.code ?? '')
          : String(field === 'note' ? `t${++this.texts}` : 1 + Math.floor(which * 90))
      if (!(await this.type(`cell(${row}, '${field}')`, text))) return
      this.note(`line ${row + 1}, ${field}: ${text}`)
      enterCell(this.sheet.order, row, field, text, this.prices)
    },
    pick: async (pick = 0, place = 0, end = 0) => {
      if (!this.isFree) return
      const { rows } = await this.seen()
      const row = Math.floor(place * Math.min(rows.length, 4))
      if (!(await this.click(`cell(${row}, 'product')`))) return
      await this.page.keyboard.press('ArrowDown')
      await this.arrive(true)
      const text = products[Math.floor(pick * products.length)]?.code ?? ''
      if (!(await this.click(`offered('${text}')`))) throw new Error(`${text} is not offered`)
      const button = end < 0.3 ? '取消' : '确定'
      this.note(`line ${row + 1}, ticked in the list: ${text}, ${button}${end > 0.8 ? ', twice' : ''}`)
      await this.click(`button('${button}')`)
      if (end > 0.8) await this.click(`button('${button}')`)
      if (button === '确定') enterCell(this.sheet.order, row, 'product', text, this.prices)
      await this.arrive(true)
    },
    rate: async (pick = 0) => {
      const rate = 1 + Math.floor(pick * 3)
      if (this.sheet.isOpen && (await this.type(`input('rate')`, String(rate)))) this.note(`rate: ${rate}`)
    },
    price: async (pick = 0, price = 0) => {
      const { code = '' } = products[Math.floor(pick * products.length)] ?? {}
      const now = 1 + Math.floor(price * 90)
      await this.pass(3000)
      this.note(`somebody else sets the price of ${code} to ${now}`)
      this.prices.set(code, now)
      this.storage.setPrice(code, now)
    },
    add: (pick = 0) => this.leave('新增', pick < 0.7, () => this.begun(newSheet())),
    copy: (pick = 0) => {
      const { key } = this.sheet
      const source = this.orders.get(key)
      if (!key || !source) return Promise.resolve()
      return this.leave('复制', pick < 0.7, () => newSheet(copyOf(source)))
    },
    next: (pick = 0, which = 0) =>
      this.leave(which < 0.5 ? '上一张' : '下一张', pick < 0.7, async () =>
        this.sheetOf((await this.seen()).key),
      ),
    giveUp: async (pick = 0) => {
      if (!this.sheet.isOpen) return
      // Who gives up a new one is back where they began it.
      await this.leave('放弃', pick < 0.7, async () => this.sheetOf((await this.seen()).key))
    },
    edit: async () => {
      if (
        this.sheet.isOpen ||
        this.states.get(this.sheet.key) === 'passed' ||
        !(await this.click(`button('修改')`))
      )
        return
      this.note('修改')
      await this.arrive(true)
      this.sheet = this.begun({ ...this.sheet, isOpen: true })
    },
    save: async (pick = 0) => {
      const { sheet } = this
      if (!sheet.isOpen || !(await this.click(`button('保存')`))) return
      this.note('保存')
      if (pick < 0.2) await this.click(`button('保存')`)
      await this.arrive(true)
      const stored = this.storage.orders()
      const isNew = (key: string) => !this.orders.has(key)
      const key = sheet.key || sheet.storedAs || [...stored.keys()].find(isNew)
      const { state } = await this.seen()
      this.note(`  ${state === 'browse' ? 'saved' : `not saved: ${String(await this.ask('course.told()'))}`}`)
      if (!key || (state !== 'browse' && !this.isLost)) return
      this.orders.set(key, withoutPrepared(sheet.order))
      if (sheet.isDraft) this.draft = undefined
      sheet.storedAs = key
      if (state === 'browse') this.sheet = this.sheetOf(key)
    },
    open: async (pick = 0, kind = 0, what = 0) => {
      const keys = [...this.orders.keys()]
      const key = keys[Math.floor(what * keys.length)] ?? ''
      const all: Asked[] = [{ key }, { isnew: 1 }, { node: nodeOf(key, 2) }, { key, edit: 1 }]
      // People open the same again and again.
      const asked =
        (kind % 0.5 < 0.2 && this.asked) || all[Math.floor(pick * (skipped.includes('edits') ? 3 : 4))]
      if (!asked) return
      this.asked = asked
      if (asked.edit && this.states.has(asked.key ?? '')) return
      const name = kind < 0.5 ? 'showDialog' : 'openDrawer'
      if (this.windows.length > 1) return
      const options = {
        id: name,
        name: 'order',
        title: 'order',
        size: '90%',
        width: '90%',
        reload: false,
        formpara: asked,
      }
      this.note(`${name} ${JSON.stringify(asked)}`)
      await this.ask(`void activehost.${name}(${JSON.stringify(options)})`)
      // Its code may come late.
      for (let tries = 0; !(await this.ask('time.pass(100).then(() => course.isCovered())')); tries++) {
        if (tries > 50) throw new Error(`${name} opens nothing`)
        await this.page.waitForTimeout(20)
      }
      await this.arrive(true)
      const sheet = 'isnew' in asked ? newSheet() : this.sheetOf(asked.key ?? '')
      if (asked.node) sheet.order.head.remark = asked.node.code
      // A window that is asked for the same may stand as it was left.
      const isOpen = 'isnew' in asked || 'edit' in asked || (await this.seen()).state !== 'browse'
      this.windows.push({ name, sheet: isOpen ? this.begun({ ...sheet, isOpen }) : sheet })
    },
    submit: async () => {
      const { key, isOpen } = this.sheet
      if (isOpen || !key || this.states.has(key) || !(await this.click(`button('提交')`))) return
      this.note('提交')
      if ((await this.arrive(true)) === 'agreed') this.states.set(key, 'waiting')
    },
    decide: async (pick = 0) => {
      const { key, isOpen } = this.sheet
      if (isOpen || this.states.get(key) !== 'waiting') return
      const decision = pick < 0.5 ? '退回' : '同意'
      this.note(`审批: ${decision}`)
      if (!(await this.click(`decision('${decision}')`))) throw new Error(`Nobody can decide on ${key}`)
      await this.click(`button('提交')`)
      await this.arrive(true)
      if (decision === '同意') this.states.set(key, 'passed')
      else this.states.delete(key)
    },
    fill: async (from = 0, to = 0) => {
      if (!this.isFree) return
      const { lines } = this.sheet.order
      const start = Math.floor(from * lines.length)
      const end = start + 1 + Math.floor(to * 2)
      const value = lines[start]?.product
      if (typeof value !== 'string' || !(await this.ask(`course.cell(${end}, 'product')`))) return
      await this.click(`cell(${start}, 'product')`)
      await this.page.keyboard.press('Alt+s')
      await this.click(`cell(${end}, 'product')`)
      await this.page.keyboard.press('Alt+e')
      this.note(`lines ${start + 1} to ${end + 1}: product filled down, ${value}`)
      for (let row = start + 1; row <= end; row++)
        enterCell(this.sheet.order, row, 'product', value, this.prices)
    },
    paste: async (place = 0, which = 0) => {
      if (!this.isFree) return
      const row = Math.floor(place * 3)
      const codes = [which, 1 - which].map(
        (pick) => products[Math.floor(pick * products.length)]?.code ?? 'P1',
      )
      if (!(await this.click(`cell(${row}, 'product')`))) return
      await this.ask(`course.paste('${codes.join('\\n')}')`)
      this.note(`line ${row + 1}, product pasted: ${codes.join(', ')}`)
      for (const [at, code] of codes.entries())
        enterCell(this.sheet.order, row + at, 'product', code, this.prices)
    },
    copyLine: async (place = 0) => {
      if (!this.isFree) return
      const { lines } = this.sheet.order
      const row = Math.floor(place * lines.length)
      const line = lines[row]
      // What is still looked up isn't there yet.
      await this.arrive(true)
      if (!line || isBlank(line) || !(await this.tick(row))) return
      await this.click(`button('复制行')`)
      this.note(`line ${row + 1}: 复制行`)
      lines.splice(row + 1, 0, { ...line })
      await this.arrive(true)
    },
    dropLine: async (place = 0) => {
      if (!this.isFree) return
      const { lines } = this.sheet.order
      const row = Math.floor(place * lines.length)
      if (!lines[row] || !(await this.tick(row))) return
      await this.click(`button('删行')`)
      this.note(`line ${row + 1}: 删行`)
      if ((await this.arrive(true)) !== 'declined') lines.splice(row, 1)
    },
    draft: async () => {
      const { sheet } = this
      if (!sheet.isOpen || (this.draft && !sheet.isDraft) || !(await this.click(`button('暂存')`))) return
      this.note('暂存')
      await this.arrive(true)
      this.draft = withoutPrepared(sheet.order)
      sheet.isDraft = true
      this.draftOf = { key: sheet.key, storedAs: sheet.storedAs }
    },
    takeDraft: async (pick = 0) => {
      const { draft } = this
      if (!draft || !this.sheet.isOpen) return
      await this.leave('取回', pick < 0.8, () =>
        this.begun({ ...newSheet(copyOf(draft)), ...this.draftOf, isDraft: true }),
      )
    },
    close: async (pick = 0) => {
      if (this.windows.length < 2) return
      if (!(await this.click('closer()'))) return
      this.note('×')
      const answer = await this.arrive(pick < 0.7)
      if (answer !== 'declined') this.windows.pop()
    },
  }

  private isLost = false
  /** Orders that wait for a decision, and those that nobody may change any more. */
  private readonly states = new Map<string, 'waiting' | 'passed'>()
  private draft: Order | undefined
  /** What a window was opened for the last time. */
  private asked: Asked | undefined
  private draftOf: Pick<Sheet, 'key' | 'storedAs'> = { key: '' }

  private get isFree(): boolean {
    return this.sheet.isOpen && !this.states.has(this.sheet.key)
  }

  private begun(sheet: Sheet): Sheet {
    return { ...sheet, before: read(sheet.order).join('\n') }
  }

  /** Gives what is wrong afterwards. */
  async take({ act, picks, pause, line }: Step): Promise<string | undefined> {
    await this.ask(`time.line = ${JSON.stringify(line)}`)
    this.isLost = line.isLost
    const known = this.acts.length
    await this.table[act]?.(...picks)
    if (this.acts.length === known) return undefined
    await this.pass(pause)
    return pause < 3000 ? undefined : this.look()
  }

  async look(): Promise<string | undefined> {
    await this.pass(3000)
    await this.arrive(true)
    const { key, state, head, rows } = await this.seen()
    const { sheet } = this
    const shown = [state === 'browse' ? 'closed' : 'open', key, ...read({ head, lines: rows })]
    const meant = [sheet.isOpen ? 'open' : 'closed', sheet.key, ...read(sheet.order)]
    const faults = difference('The page shows', shown, meant)
    const stored = this.storage.orders()
    for (const key of new Set([...stored.keys(), ...this.orders.keys()])) {
      const [found, wanted] = [stored.get(key), this.orders.get(key)]
      faults.push(
        ...difference(`${key} is stored as`, found ? read(found, true) : [], wanted ? read(wanted) : []),
      )
    }
    return faults.join('\n') || undefined
  }
}

/** How often each is tried, one against the other. */
const weights = {
  ...{ text: 2, client: 1, cell: 6, pick: 1, rate: 1, price: 1, fill: 1, paste: 1, copyLine: 1, dropLine: 1 },
  ...{ add: 2, copy: 1, next: 1, giveUp: 1, edit: 4, save: 5, draft: 1, takeDraft: 1 },
  ...{ open: 3, close: 3, submit: 1, decide: 2 },
}
const skipped = process.env.SKIP?.split(',') ?? []
const acts = Object.entries(weights)
  .filter(([act]) => !skipped.includes(act))
  .flatMap(([act, times]) => Array<string>(times).fill(act))

export function stepsFrom(seed: number, count: number): Step[] {
  const random = randomFrom(seed)
  const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)] as Item
  return Array.from({ length: count }, () => ({
    act: pick(acts),
    picks: [random(), random(), random()],
    pause: pick([0, 0, 100, 1000, 5000]),
    line: { delay: pick([0, 0, 50, 400, 1500]), isLost: random() < 0.1 },
  }))
}

const withoutPrepared = ({ head, lines }: Order): Order =>
  copyOf({ head, lines: lines.filter((line) => !isBlank(line)) })

interface Asked {
  key?: string
  isnew?: number
  edit?: number
  node?: Node
}
interface Node {
  code: string
  children: Node[]
}
/** A node of a tree, with all that is below it. */
const nodeOf = (code: string, levels: number): Node => ({
  code,
  children: levels ? [nodeOf(`${code}.1`, levels - 1)] : [],
})

const difference = (name: string, found: readonly string[], wanted: readonly string[]): string[] =>
  found.join('\n') === wanted.join('\n')
    ? []
    : [`${name}\n      ${found.join('\n      ')}\n    in place of\n      ${wanted.join('\n      ')}`]
