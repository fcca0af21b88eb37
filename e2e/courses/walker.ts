import type { Page } from 'playwright-core'
import { randomFrom, Walker } from '../entries/walker'
import { paste } from '../hands'
import { lineFields, products } from './company'
import { enterCell, enterHead, isBlank, read, type Order } from './model'
import type { Spot } from './page'
import type { openRecords } from './records'
import type { Line } from './time'

/** What somebody believes to see in a window. */
interface Sheet {
  /** Of the stored order; a new one has none. */
  key: string
  isOpen: boolean
  order: Order
  /** As it was when it was opened for editing. */
  before?: string
  /** What was stored of it then. */
  source?: Order | undefined
  draft?: Draft
}
type Draft = Pick<Sheet, 'key' | 'order'>

/** A tab of the main frame, by the order that it was opened for. */
interface Tab {
  code: string
  /** One for each window that lies over another. */
  sheets: Sheet[]
}

/** What a window is opened for. */
interface Asked {
  key?: string
  isnew?: 1
  edit?: 1
  /** Of a tree, with all that is below it. */
  node?: { code: string; children: unknown[] }
}

const newSheet = (order: Order = { head: {}, lines: [] }): Sheet => begun({ key: '', isOpen: true, order })
const begun = (sheet: Sheet): Sheet => ({ ...sheet, isOpen: true, before: read(sheet.order).join() })
const hasEntries = ({ isOpen, order, before, draft }: Sheet): boolean =>
  isOpen && ![before, draft && read(draft.order).join()].includes(read(order).join())
const entered = ({ head, lines }: Order): Order =>
  structuredClone({ head, lines: lines.filter((line) => !isBlank(line)) })

const codes = products.map(({ code }) => code)

/** Somebody who works on orders for a day, and remembers what was entered into which of them: nothing of windows. */
export class OrderWalker extends Walker {
  /** What has to be stored. */
  private readonly orders: Map<string, Order>
  /** Those that wait for a decision, and those that nobody may change any more. */
  private readonly states = new Map<string, 'waiting' | 'passed'>()
  private readonly prices = new Map(products.map(({ code, price }) => [code, price]))
  private draft: Draft | undefined
  private tabs: Tab[]
  /** The one in front. */
  private tab: Tab
  /** What a window was opened for the last time. */
  private asked: Asked | undefined
  private texts = 0

  constructor(
    page: Page,
    private readonly records: ReturnType<typeof openRecords>,
  ) {
    super(page, randomFrom(0))
    this.orders = records.orders()
    this.tab = { code: 'order-1', sheets: [this.sheetOf('order-1')] }
    this.tabs = [this.tab]
    page.on('dialog', async (dialog) => {
      this.confirmed = this.agrees
      this.note(`  ${dialog.message()}: ${this.agrees ? 'yes' : 'no'}`)
      await (this.agrees ? dialog.accept() : dialog.dismiss())
    })
  }

  /** Of the browser's own question, which is answered at once. */
  private agrees = true
  private confirmed: boolean | undefined

  private get sheets(): Sheet[] {
    return this.tab.sheets
  }

  private get sheet(): Sheet {
    return this.sheets.at(-1) as Sheet
  }
  private set sheet(sheet: Sheet) {
    this.sheets[this.sheets.length - 1] = sheet
  }
  private sheetOf(key: string): Sheet {
    const source = this.orders.get(key)
    return { key, isOpen: false, order: structuredClone(source ?? { head: {}, lines: [] }), source }
  }
  /** Lines of an order that is being decided on are closed. */
  private get hasOpenLines(): boolean {
    return this.sheet.isOpen && !this.states.has(this.sheet.key)
  }

  private ask<Answer>(expression: string): Promise<Answer> {
    return this.page.evaluate<Answer>(expression)
  }
  private pass(time: number): Promise<void> {
    return this.ask(`time.pass(${time})`)
  }
  /** The same of the page in front. */
  private askPage<Answer>(expression: string): Promise<Answer> {
    return this.ask(`course.front.eval(${JSON.stringify(expression)})`)
  }
  private readonly isShut = () => this.askPage<boolean>("activehost.vostate === 'browse'")
  private readonly shownKey = () => this.askPage<string>('activehost.data.keyid')

  /** False when it can't be reached, however long somebody waits. */
  private async click(selector: string, which: string | number = 0): Promise<boolean> {
    const find = `course.spot(${JSON.stringify(selector)}, ${JSON.stringify(which)})`
    let spot = await this.ask<Spot | undefined>(find)
    for (let tries = 0; !spot && tries < 20 && (await this.ask('course.isBusy()')); tries++) {
      await this.pass(500)
      spot = await this.ask(find)
    }
    if (!spot) return false
    await this.page.mouse.click(spot.x, spot.y)
    // No hand is faster.
    await this.pass(50)
    return true
  }
  private readonly push = (name: string) => this.click('button', name)

  /** In place of what stands in the box. */
  private async replace(text: string): Promise<void> {
    await this.page.keyboard.press('Control+a')
    await this.page.keyboard.type(text)
    await this.page.keyboard.press('Tab')
  }

  /** Waits until nothing is under way that others can see, and gives what was answered to questions. */
  private async arrive(agrees = true): Promise<boolean | undefined> {
    const buttons = '.el-message-box__btns .el-button'
    const other = `${buttons}:not(.el-button--primary)`
    let answer: boolean | undefined
    for (let calm = 0, tries = 0; calm < 2; tries++) {
      if (tries > 300) throw new Error('It never ends')
      await this.pass(100)
      const question = await this.ask<string | undefined>('course.question()')
      calm = question || (await this.ask('course.isBusy()')) ? 0 : calm + 1
      if (!question) continue
      // Whoever can only read it goes no further.
      const isChoice = await this.ask<boolean>(`Boolean(course.spot('${other}'))`)
      if (!(await this.click(isChoice && !agrees ? other : `${buttons}--primary`))) continue
      answer = isChoice && agrees
      this.note(`  ${question}: ${answer ? 'yes' : 'no'}`)
    }
    return answer
  }

  /** Begins something else in the window on top. */
  private async leave(name: string, next: () => Sheet | Promise<Sheet>): Promise<void> {
    if (!(await this.push(name))) return
    this.note(name)
    const answer = await this.arrive(this.below(10) < 7)
    if (this.lost) {
      // Without an answer the page stays as it is.
      if (!this.sheet.isOpen || (await this.isShut())) this.sheet = this.sheetOf(await this.shownKey())
      return
    }
    // Nothing that was entered goes without a question.
    if (answer ?? !hasEntries(this.sheet)) this.sheet = await next()
  }

  /** What was done to an order in another window is on the page that somebody comes back to. */
  private comeBack(): void {
    if (!this.sheet.isOpen && this.sheet.key) this.sheet = this.sheetOf(this.sheet.key)
  }

  /** A save has ended. */
  private keep(sheet: Sheet, isSaved: boolean): void {
    const isNewest = !sheet.key || this.orders.get(sheet.key) === sheet.source
    sheet.key ||= [...this.records.orders().keys()].find((key) => !this.orders.has(key)) ?? ''
    const order = entered(sheet.order)
    if (!sheet.key || !(isSaved || (this.lost === 'savevodata' && isNewest && order.lines.length))) return
    this.orders.set(sheet.key, order)
    sheet.source = order
    if (sheet.draft) this.draft = undefined
  }

  private readonly clickCell = (row: number, field: string) =>
    this.click('.lines tbody tr:not(.gap) td.value', row * lineFields.length + lineFields.indexOf(field))

  private enter(row: number, field: string, value: string): void {
    this.note(`  line ${row + 1}, ${field}: ${value}`)
    enterCell(this.sheet.order, row, field, value, this.prices.get(value))
  }

  /** Ticks a line alone, and presses a button. Gives its place. */
  private async pressFor(name: string): Promise<number | undefined> {
    const { lines } = this.sheet.order
    const row = this.below(lines.length)
    // What is still looked up isn't there yet.
    await this.arrive()
    if (!this.hasOpenLines || !lines[row] || isBlank(lines[row])) return undefined
    while (await this.click('.lines tbody input:checked'));
    if (!(await this.click('.lines tbody input[type=checkbox]', row)) || !(await this.push(name)))
      return undefined
    this.note(`line ${row + 1}: ${name}`)
    return row
  }

  private readonly ways = {
    text: async () => {
      const field = this.pick(['address', 'remark', 'phone', 'client', 'rate'])
      const texts = { client: ['C1', 'C2'], rate: ['1', '2', '3'] }[field]
      const text = texts ? this.pick(texts) : `t${++this.texts}`
      if (!this.sheet.isOpen || !(await this.click(`.entry.${field} input:read-write`))) return
      await this.replace(text)
      this.note(`${field}: ${text}`)
      enterHead(this.sheet.order, field, text)
    },
    cell: async () => {
      const row = this.below(4)
      const field = this.pick(['product', 'product', 'quantity', 'note'])
      const text =
        { product: this.pick(codes), quantity: `${1 + this.below(90)}` }[field] ?? `t${++this.texts}`
      if (!this.hasOpenLines || !(await this.clickCell(row, field))) return
      await this.replace(text)
      this.note('typed')
      this.enter(row, field, text)
    },
    pick: async () => {
      const row = this.below(4)
      if (!this.hasOpenLines || !(await this.clickCell(row, 'product'))) return
      await this.page.keyboard.press('Alt+ArrowDown')
      await this.arrive()
      const product = this.below(codes.length)
      // Orders have ticks of their own, but nothing to confirm.
      const isThere = await this.ask<boolean>("Boolean(course.spot('button', '确定'))")
      if (!isThere || !(await this.click('tbody tr:not(.gap) input[type=checkbox]', product)))
        throw new Error('No list has come')
      const presses = this.pick([['取消'], ['确定'], ['确定', '确定']])
      for (const name of presses) await this.push(name)
      this.note(`ticked ${codes[product]} in the list for line ${row + 1}, ${presses.join()}`)
      if (presses[0] === '确定') this.enter(row, 'product', codes[product] ?? '')
      await this.arrive()
    },
    fill: async () => {
      const { lines } = this.sheet.order
      const from = this.below(lines.length)
      const to = from + 1 + this.below(2)
      const value = lines[from]?.product
      if (!this.hasOpenLines || !value || !(await this.clickCell(to, 'product'))) return
      await this.clickCell(from, 'product')
      await this.page.keyboard.press('Alt+s')
      await this.clickCell(to, 'product')
      await this.page.keyboard.press('Alt+e')
      this.note(`filled down from line ${from + 1}`)
      for (let row = from + 1; row <= to; row++) this.enter(row, 'product', String(value))
    },
    paste: async () => {
      const row = this.below(3)
      const pasted = [this.pick(codes), this.pick(codes)]
      if (!this.hasOpenLines || !(await this.clickCell(row, 'product'))) return
      const frame = await this.page.waitForSelector(`#frame_${this.tab.code}`)
      await paste((await frame.contentFrame()) ?? this.page, pasted.join('\n'))
      this.note('pasted')
      for (const [place, code] of pasted.entries()) this.enter(row + place, 'product', code)
    },
    copyLine: async () => {
      const row = await this.pressFor('复制行')
      const { lines } = this.sheet.order
      if (row !== undefined) lines.splice(row, 0, { ...lines[row] })
      await this.arrive()
    },
    dropLine: async () => {
      const row = await this.pressFor('删行')
      if (row !== undefined && (await this.arrive()) !== false) this.sheet.order.lines.splice(row, 1)
    },
    price: async () => {
      const code = this.pick(codes)
      const price = 1 + this.below(90)
      // What is asked for now may have the old one still.
      await this.pass(3000)
      this.note(`somebody else sets the price of ${code} to ${price}`)
      this.prices.set(code, price)
      this.records.setPrice(code, price)
    },
    add: () => this.leave('新增', () => newSheet()),
    copy: async () => {
      const source = this.orders.get(this.sheet.key)
      if (source) await this.leave('复制', () => newSheet(structuredClone(source)))
    },
    next: () => this.leave(this.pick(['上一张', '下一张']), async () => this.sheetOf(await this.shownKey())),
    // Who gives up a new one is back where they began it.
    giveUp: () => this.leave('放弃', async () => this.sheetOf(await this.shownKey())),
    edit: async () => {
      const { sheet } = this
      if (sheet.isOpen || this.states.get(sheet.key) === 'passed') return
      await this.leave('修改', () => begun(sheet))
    },
    save: async () => {
      const { sheet } = this
      if (!sheet.isOpen || !(await this.push('保存'))) return
      if (!this.below(5)) await this.push('保存')
      await this.arrive()
      const isSaved = await this.isShut()
      this.note(`保存 ${isSaved ? '' : `refused: ${String(await this.ask('course.told.splice(0)'))}`}`)
      this.keep(sheet, isSaved)
      if (isSaved) this.sheet = this.sheetOf(sheet.key)
    },
    draft: async () => {
      const { sheet } = this
      if (!sheet.isOpen || this.draft !== sheet.draft || !(await this.push('暂存'))) return
      this.note('暂存')
      await this.arrive()
      this.draft = sheet.draft = { key: sheet.key, order: entered(sheet.order) }
    },
    takeDraft: async () => {
      const { draft } = this
      if (draft && this.sheet.isOpen)
        await this.leave('取回', () => begun({ ...structuredClone(draft), isOpen: true, draft }))
    },
    open: async () => {
      const key = this.pick([...this.orders.keys()])
      const node = { code: key, children: [{ children: [{ children: [] }] }] }
      // People open the same again and again.
      const asked =
        (this.below(2) && this.asked) || this.pick<Asked>([{ key }, { isnew: 1 }, { node }, { key, edit: 1 }])
      if (this.sheets.length > 1 || (asked.edit && this.states.has(asked.key ?? ''))) return
      this.asked = asked
      const way = this.pick(['showDialog', 'openDrawer'])
      const window = { id: way, name: 'order', title: 'order', size: '90%', width: '90%', formpara: asked }
      this.note(`${way} ${JSON.stringify(asked)}`)
      await this.askPage(`void activehost.${way}(${JSON.stringify(window)})`)
      await this.arrive()
      // One that was opened for no order may have gone on to some.
      const sheet = this.sheetOf(asked.key ?? (asked.node && (await this.shownKey())) ?? '')
      if (!sheet.key && asked.node) sheet.order.head.remark = asked.node.code
      // One that is asked for the same may stand as it was left.
      this.sheets.push(asked.isnew || asked.edit || !(await this.isShut()) ? begun(sheet) : sheet)
    },
    close: async () => {
      if (this.sheets.length < 2 || !(await this.click('.el-dialog__headerbtn, .el-drawer__close-btn')))
        return
      this.note('×')
      if ((await this.arrive(this.below(10) < 7)) === false) return
      this.sheets.pop()
      this.comeBack()
    },
    openTab: async () => {
      const code = this.pick(['order-1', 'order-2', 'order-3'])
      const known = this.tabs.find((tab) => tab.code === code)
      if (known === this.tab) return
      this.note(`tab ${code}`)
      const entry = { ccode: code, cname: code, cpage: `#/show?formid=order&key=${code}` }
      await this.askPage(`void activehost.addTab(${JSON.stringify(entry)})`)
      const answer = await this.arrive(this.below(10) < 7)
      this.tab = known ?? { code, sheets: [] }
      if (!known) this.tabs.push(this.tab)
      const isThere = known?.sheets[0]?.key === code
      if (!isThere && (answer ?? !known?.sheets.some(hasEntries))) this.tab.sheets = [this.sheetOf(code)]
      this.comeBack()
    },
    toTab: async () => {
      const place = this.below(this.tabs.length)
      const tab = this.tabs[place]
      if (!tab || tab === this.tab || !(await this.click('.tab-strip .name', tab.code))) return
      this.note(`to tab ${tab.code}`)
      this.tab = tab
      this.comeBack()
    },
    closeTab: async () => {
      const { tab, sheet } = this
      if (this.tabs.length < 2) return
      const isSaving = sheet.isOpen && !this.below(2) && (await this.push('保存'))
      this.agrees = this.below(10) < 7
      this.confirmed = undefined
      if (!(await this.click('.tab-strip [aria-selected=true] .close'))) throw new Error('No tab closes')
      this.note(`${isSaving ? '保存, ' : ''}close tab ${tab.code}`)
      const answer = (await this.arrive(this.agrees)) ?? this.confirmed
      const isGone = !(await this.ask<boolean>(`framehost.tabs.some(({ ccode }) => ccode === '${tab.code}')`))
      if (isSaving) {
        const isSaved = isGone ? !answer : await this.isShut()
        this.keep(sheet, isSaved)
        if (isSaved) this.sheet = this.sheetOf(sheet.key)
      }
      if (isGone && !answer && this.sheets.some(hasEntries))
        throw new Error('Entries have gone without a question')
      if (!isGone) return
      this.tabs = this.tabs.filter((one) => one !== tab)
      const shown = await this.ask<string>('framehost.tabname')
      const next = this.tabs.find(({ code }) => code === shown)
      if (!next) throw new Error(`${shown} is in front`)
      this.tab = next
      this.comeBack()
    },
    submit: async () => {
      const { key, isOpen } = this.sheet
      if (isOpen || !key || this.states.has(key) || !(await this.push('提交'))) return
      this.note('提交')
      if (await this.arrive()) this.decideOn(key, 'waiting')
    },
    decide: async () => {
      const { key, isOpen } = this.sheet
      if (isOpen || this.states.get(key) !== 'waiting') return
      const decision = this.pick(['同意', '退回'])
      this.note(`审批: ${decision}`)
      if (!(await this.click('.card_approve label', decision))) throw new Error(`Nobody can decide on ${key}`)
      await this.push('提交')
      await this.arrive()
      this.decideOn(key, decision === '同意' ? 'passed' : undefined)
    },
  }

  /** What others have begun to change before isn't stored any more. */
  private decideOn(key: string, state: 'waiting' | 'passed' | undefined): void {
    if (state) this.states.set(key, state)
    else this.states.delete(key)
    this.orders.set(key, structuredClone(this.orders.get(key) as Order))
    this.comeBack()
  }

  /** The operation that gets no answer in this step. */
  private lost = ''

  /** Does what belongs to a number, and gives what is wrong afterwards. */
  async take(step: number): Promise<string | undefined> {
    this.random = randomFrom(step)
    const delay = this.pick([0, 0, 50, 400, 1500])
    const isLost = !this.below(10)
    const way = this.pick(turns)
    const operations = losses[way] ?? []
    this.lost = (isLost && operations[step % operations.length]) || ''
    await this.ask(`time.line = ${JSON.stringify({ delay, lost: this.lost } satisfies Line)}`)
    const known = this.acts.length
    await this.ways[way]()
    if (this.acts.length === known) return undefined
    if (this.lost) this.note(`  without an answer to ${this.lost}`)
    const pause = this.pick([0, 0, 100, 1000, 5000])
    await this.pass(pause)
    return pause < 5000 ? undefined : this.look()
  }

  /** Compares what the page shows and what is stored with what was entered. */
  async look(): Promise<string | undefined> {
    await this.pass(3000)
    await this.arrive()
    const { key, isOpen, order } = this.sheet
    const isShut = await this.isShut()
    const shown = await this.askPage<Record<string, unknown>>('JSON.parse(JSON.stringify(activehost.data))')
    const faults = difference(
      'The page shows',
      [
        isShut ? `closed ${await this.shownKey()}` : 'open',
        ...read({ head: shown, lines: shown.lines as [] }),
      ],
      [isOpen ? 'open' : `closed ${key}`, ...read(order)],
    )
    const stored = this.records.orders()
    for (const key of new Set([...stored.keys(), ...this.orders.keys()])) {
      const [found, meant] = [stored.get(key), this.orders.get(key)]
      faults.push(
        ...difference(`${key} is stored as`, found ? read(found, true) : [], meant ? read(meant) : []),
      )
    }
    return faults.join('\n') || undefined
  }
}

/** The operations of each act whose answers may be lost. What they do is done. */
const losses: Partial<Record<keyof OrderWalker['ways'], readonly string[]>> = {
  next: ['tovouher', 'voucherdata'],
  giveUp: ['voucherdata'],
  takeDraft: ['loadtempdata'],
  submit: ['flowcommit'],
  decide: ['very'],
  save: ['savevodata', 'voucherdata'],
  closeTab: ['savevodata'],
}

/** What is done more often stands here more often. */
const turns =
  `text text text cell cell cell cell cell pick fill paste copyLine dropLine price add add copy next giveUp
  edit edit edit edit save save save save save draft takeDraft open open open close close close submit decide decide
  openTab openTab toTab toTab toTab closeTab closeTab`.split(/\s+/) as (keyof OrderWalker['ways'])[]

const difference = (name: string, found: readonly string[], meant: readonly string[]): string[] =>
  found.join('\n') === meant.join('\n') ? [] : [[name, ...found, 'in place of', ...meant].join('\n      ')]
