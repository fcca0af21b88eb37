/*
 * Runs courses on a page at a fixed address, against a database that is handed over open. `open`
 * prepares the browser context and copies the tables that change; `walk` starts from those copies
 * with a new page and takes steps until one finds a fault; `shorten` walks again and again with
 * fewer steps. Page, records and known code are shared between walks, so one has to end before the
 * next begins.
 */
import type { BrowserContext, Page } from 'playwright-core'
import type { Db } from '../../server/core/database'
import { lineFields } from './company'
import type { Order } from './model'
import { addCourse } from './page'
import { addTime } from './time'
import { Walker, type Step } from './walker'

/** What courses change. */
const changing = /^(vo_|vb_|flow_|task_|record_|drafts$|answers$)/

/** Where courses begin, one after the other, with the same page and the same records. */
export class Stage {
  private readonly tables: string[]
  /**
   * Stays open after its walk, until the next one begins.
   */
  private page: Page | undefined
  /** What the client has loaded when it was needed. A page that has it at once takes the same course each time. */
  private readonly code = new Set<string>()

  private constructor(
    private readonly context: BrowserContext,
    private readonly address: string,
    private readonly db: Db,
  ) {
    this.tables = db
      .all<{ name: string }>("select name from sqlite_master where type = 'table'")
      .flatMap(({ name }) => (changing.test(name) ? name : []))
    // Such a copy has the rows and the order of columns, but no keys. `reset` relies on that order
    // when it inserts with `select *`.
    for (const name of this.tables)
      db.script(`create temp table "start_${name}" as select * from main."${name}"`)
  }

  /**
   * The scripts have to be in the context before its first page opens, and a constructor can't
   * wait for that, so it is private.
   */
  static async open(context: BrowserContext, address: string, db: Db): Promise<Stage> {
    await addTime(context)
    await addCourse(context, lineFields)
    return new Stage(context, address, db)
  }

  /** By their keys. */
  orders(): Map<string, Order> {
    const lines = this.db.all('select * from vb_lines order by line_sortno, linekey')
    const heads = this.db.all('select * from vo_order')
    // An order without lines gets an empty list.
    return new Map(
      heads.map((head) => [
        String(head.keyid),
        { head, lines: lines.filter(({ headid }) => headid === head.keyid) },
      ]),
    )
  }

  setPrice(product: string, price: number): void {
    this.db.run('update vo_product set price = ? where code = ?', price, product)
  }

  private reset(): void {
    this.db.transaction(() => {
      // Lets rows be missing that others refer to until the commit, by which time all tables are
      // filled again.
      this.db.script('pragma defer_foreign_keys = on')
      for (const name of this.tables) this.db.script(`delete from main."${name}"`)
      for (const name of this.tables)
        this.db.script(`insert into main."${name}" select * from temp."start_${name}"`)
    })
  }

  private async begin(): Promise<Page> {
    // Closed before the records are put back, so that the old page sends nothing more into the new
    // ones.
    await this.page?.close()
    this.reset()
    const page = (this.page = await this.context.newPage())
    await page.goto(this.address)
    // The first walk knows no code yet, and the empty list is done at once. Later ones import by
    // the full addresses that `walk` has gathered.
    await page.evaluate(`Promise.all(${JSON.stringify([...this.code])}.map((name) => import(name)))`)
    const isThere = 'time.pass(100).then(() => Boolean(window.activehost?.data.keyid))'
    // Each try moves the clock of the page by 100 ms, as it stands still otherwise; the 20 ms in
    // between are real time.
    while (!(await page.evaluate(isThere))) await page.waitForTimeout(20)
    return page
  }

  /** What was done, and what was wrong in the end. */
  async walk(steps: readonly Step[]): Promise<{ acts: string[]; fault: string | undefined }> {
    const page = await this.begin()
    const walker = new Walker(page, this)
    let fault: string | undefined
    try {
      for (const step of steps) if ((fault = await walker.take(step))) break
      fault ??= await walker.look()
    } catch (error) {
      fault = String(error)
    }
    const loaded = "performance.getEntriesByType('resource').map(({ name }) => name)"
    // Gathered after a fault as well, so the next walk has this code from its start.
    for (const name of await page.evaluate<string[]>(loaded)) if (name.endsWith('.js')) this.code.add(name)
    return { acts: walker.acts, fault }
  }

  /** Leaves out what a fault doesn't need. */
  async shorten(steps: readonly Step[]): Promise<Step[]> {
    let left = [...steps]
    // Seven steps are tried without pieces of 4, 2 and 1; after 1 the size becomes 0 and ends the
    // loop. A single step is tried without itself, and an empty course is not walked at all.
    for (let size = Math.ceil(left.length / 2); size; size = size > 1 ? Math.ceil(size / 2) : 0)
      for (let end = left.length; end > 0; end -= size) {
        // The piece at the front may be shorter: of seven steps, size 4 takes out places 3 to 6,
        // then 0 to 2.
        const fewer = left.toSpliced(Math.max(0, end - size), Math.min(size, end))
        // Whatever fault the shorter course ends with counts, even if it is not the one it began
        // with.
        if ((await this.walk(fewer)).fault) left = fewer
      }
    return left
  }
}
