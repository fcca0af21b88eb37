// @vitest-environment happy-dom
// @vitest-environment-options { "settings": { "fetch": { "disableSameOriginPolicy": true } } }
import '@/lib/test-page'
import '@/components/host/testing'
import { appendFileSync, rmSync } from 'node:fs'
import Database from 'libsql'
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { addEntries, type Box, type Place } from './entries/boxes'
import { fieldOf, fieldsIn, firstKey, makeCompany } from './entries/company'
import { isShownBy, meaningOf, plainValue } from './entries/meaning'
import { randomFrom, Walker } from './entries/walker'
import { prepareWalks } from './walks'

/** For longer hunts: the seed, the saves, how late answers come at most (ms), and a file that gets each fault at once. */
const { WALK_SEED = '2', WALK_SAVES = '8', WALK_LOG, WALK_DELAY } = process.env

/**
 * The folder has to exist before the server is prepared, since its path is handed over in the
 * environment. It is removed when all is done.
 */
const folder = makeCompany()
const { server, openAs } = prepareWalks({ COMPANY_DIR: folder })
afterAll(() => rmSync(folder, { recursive: true }))

type Stored = Record<Place, Record<string, unknown>[]>

/**
 * Reads the database file directly, past the server, so a value that the server merely remembers
 * does not count as stored. The connection is read-only and opened anew for each look. The lines
 * are sorted so that their index fits the line on the page.
 */
function storedRows(key: string): Stored {
  const db = new Database(server.file('platform.db'), { readonly: true })
  const rows = (sql: string) => db.prepare(sql).all(key) as Record<string, unknown>[]
  const stored = {
    head: rows('select * from vo_entry where keyid = ?'),
    cards: rows('select * from vb_cards where headid = ? order by line_sortno, linekey'),
    cells: rows('select * from vb_cells where headid = ? order by line_sortno, linekey'),
  }
  db.close()
  return stored
}

/** The boxes that say something else than the page holds for them, or than is stored. */
const wrongBoxes = (boxes: readonly Box[], stored?: Stored) =>
  boxes.flatMap(({ place, line, field, shown, held }) => {
    const meant = fieldOf(place, field)
    // Without `stored` a box is compared just with what the page holds, as in a record that is
    // still being edited.
    const values = { held, ...(stored && { stored: stored[place][line]?.[field] }) }
    if (Object.values(values).every((value) => isShownBy(shown, value, meant))) return []
    const text = JSON.stringify({ shown: shown.ticked ?? shown.text, ...values })
    return [{ field, text: `${field} in ${place}, line ${line + 1}: ${text}` }]
  })

const places = ['head', 'cards', 'cells'] as const
/**
 * These conditions are texts because they are evaluated in the page, where `entries` lives.
 */
const isEdited = "entries.host().vostate !== 'browse'"
const isShown = "entries.host().vostate === 'browse' && !entries.host().saving && !entries.host().outdated"

// A random walk through one form: open a record, change it, save it, and compare boxes, page data
// and database after each stage. Faults are collected and judged at the end.
test('boxes show what is stored, whatever was done to them', async () => {
  let page!: Page
  let walker!: Walker
  // The same seed gives the same sequence of choices. It is made once, so a walk that starts over
  // after an error goes on in the sequence instead of repeating it.
  const random = randomFrom(Number(WALK_SEED))
  const keys = [firstKey]
  const faults: string[] = []
  const ask = <Answer>(expression: string) => page.evaluate<Answer>(expression)
  async function openFresh(key = ''): Promise<void> {
    await page.goto(server.page(`/show?formid=entry&key=${key}`))
    await page.reload()
    await page.waitForFunction(`window.activehost && entries.host().data.keyid == '${key}'`)
    await ask('entries.host().whenReady()')
    // Its box comes when nobody waits for it.
    await page.waitForFunction(
      "document.querySelectorAll('.entry.coder .view-lines').length >= entries.lines('cards') + 1",
    )
  }

  // Does not throw, so one run can find several faults. With a log each fault is written at once
  // and survives a run that is broken off.
  function tell(lines: readonly string[]): void {
    const fault = lines.join('\n    ')
    faults.push(fault)
    if (WALK_LOG) appendFileSync(WALK_LOG, fault + '\n\n')
  }

  /** What the page draws late has some time to come. False when it stays wrong. */
  async function isRight(stored?: Stored): Promise<boolean> {
    const look = async () => wrongBoxes(await ask('entries.boxes()'), stored)
    let wrong = await look()
    // Up to 20 further looks, 50 ms apart, give the page about a second to catch up.
    for (let tries = 0; wrong.length && tries < 20; tries++) {
      await page.waitForTimeout(50)
      wrong = await look()
    }
    if (!wrong.length) return true
    // Reports the acts on the wrong fields along with the values, so that the fault can be traced
    // to what was done.
    const acts = walker.actsOn(wrong.map(({ field }) => field))
    tell([...wrong.map(({ text }) => text), ...acts])
    return false
  }

  /** What the record was before it was changed. */
  let source: Stored | undefined

  /** What nobody has touched stays as it was. */
  async function findStrays(stored: Stored): Promise<void> {
    // The page notes touched boxes as place, line and field. For cells a plain `cells` stands for
    // the whole table, and then none of its fields is checked.
    const touched = new Set(await ask<string[]>('[...entries.touched]'))
    // A new record has no source, so there is nothing to compare. Otherwise rows are matched by
    // their line index, also between a copied record and its copy.
    const strays = places.flatMap((place) =>
      (source?.[place] ?? []).flatMap((row, line) =>
        fieldsIn(place).flatMap((field) => {
          if (touched.has(`${place}.${line}.${field}`) || (place === 'cells' && touched.has('cells')))
            return []
          if (place === 'head' && ['switch2', 'progress'].includes(field)) return []
          const meant = fieldOf(place, field)
          const now = stored[place][line]?.[field]
          // Both sides are brought to a plain form first, so two spellings of the same value do
          // not count as a change.
          return plainValue(row[field], meant) === plainValue(now, meant)
            ? []
            : [
                `${field} in ${place}, line ${line + 1}, was not touched: ${JSON.stringify([row[field], now])}`,
              ]
        }),
      ),
    )
    if (strays.length)
      tell([
        ...strays,
        ...walker.acts
          .slice(walker.acts.findLastIndex(({ text }) => text.startsWith('open')))
          .map(({ text }) => text),
      ])
  }

  /** Looks at a stored record, goes on from there, and says whether all was shown as it is. */
  async function begin(): Promise<boolean> {
    const key = walker.pick(keys)
    walker.note(`open ${key}`)
    // Of two readings the newer one counts, and nobody hears the end of the other.
    await page.waitForFunction('!entries.host().coming')
    await ask(`entries.host().loadVoucherData('${key}')`)
    const isShownRight = await isRight(storedRows(key))
    // Editing stands in the list twice and so is twice as likely as each of the others.
    const way = walker.pick(['新增', '修改', '修改', '复制', '放弃'])
    // Changes first and then discards. Afterwards the boxes must show the stored record as if
    // nothing had happened, and the real edit starts from there.
    if (way === '放弃') {
      await walker.press('修改', isEdited)
      await change()
      await walker.press('放弃', isShown)
      if (!(await isRight(storedRows(key)))) return false
    }
    // What was touched before the discard must not excuse a stray change in the edit that follows.
    await ask('entries.touched.clear()')
    source = way === '新增' ? undefined : storedRows(key)
    await walker.press(way === '放弃' ? '修改' : way, isEdited)
    await ask('entries.host().whenReady()')
    // A copy must show the values of its source, while a new or edited record is held against the
    // page's own data. The result of the first look is added here, so that a fault there does not
    // end the walk.
    return (await isRight(way === '复制' ? source : undefined)) && isShownRight
  }

  /** Whoever leaves a box with a number or a date in it finds the same there. */
  async function visit(place: Place, line: number, field: string): Promise<void> {
    const meant = fieldOf(place, field)
    const isTime = /^time/.test(field)
    const look = async () => {
      const boxes = await ask<Box[]>('entries.boxes()')
      const box = boxes.find((one) => one.place === place && one.line === line && one.field === field)
      return box && meaningOf(box.shown, meant)
    }
    let before: string | undefined
    // The value is taken in the callback, while the box is still being visited, and compared after
    // it was left.
    const exit = await walker.visit(place, line, field, async () => {
      const typed =
        place === 'cells' ? await ask<string | null>(`entries.typed(${line}, '${field}')`) : undefined
      // Three cases: outside the cells the box itself is read, a cell without typed text counts as
      // empty, and typed text is read for its meaning.
      before = typed === undefined ? await look() : typed === null ? '' : meaningOf({ text: typed }, meant)
    })
    const isChecked = ['number', 'date', 'datetime'].includes(meant.field.type) || isTime
    if (!isChecked || !before || before.startsWith('?') || exit === 'paste') return
    // A time kept as text may hold anything, so just real times are followed up: 9:05 and 23:59:59
    // are, 24:00 is not.
    if (isTime && meant.field.type === 'text' && !/^([01]?\d|2[0-3]):[0-5]\d(:[0-5]\d)?$/.test(before)) return
    // It gives up what was typed, and cells may keep their editor.
    if (
      exit === 'Escape' ||
      (place === 'cells' && (await ask(`entries.typed(${line}, '${field}')`)) !== null)
    )
      return
    let after = await look()
    // Cells may be drawn late and get up to ten more looks, about half a second. Other boxes are
    // judged at once.
    for (let tries = 0; place === 'cells' && after !== before && tries < 10; tries++) {
      await page.waitForTimeout(50)
      after = await look()
    }
    // Just a box that has become empty is a fault here. A changed but filled one is left to the
    // comparison with the stored values.
    if (after === '')
      tell([
        `${field} in ${place}, line ${line + 1}: ${before} went when the box was left`,
        walker.acts.at(-1)?.text ?? '',
      ])
  }

  /** All fields have their turn before one has it again. */
  let turns: (readonly [Place, string])[] = []

  // Makes at least ten visits. What is left of `turns` carries over to the next call, so fields
  // that were not reached come first there.
  async function change(): Promise<void> {
    for (let count = 10 + walker.below(20); count; count--) {
      turns = turns.length
        ? turns
        : walker.shuffled(places.flatMap((place) => fieldsIn(place).map((field) => [place, field] as const)))
      const [place, field] = turns.pop() ?? ['head', 'text']
      const lines = await ask<number>(`entries.lines('${place}')`)
      if (!lines) await walker.press('Line', `entries.lines('${place}')`)
      await visit(place, walker.below(lines || 1), field)
      await walker.answer()
    }
  }

  async function start(): Promise<void> {
    page = await openAs('bo', '/index')
    // All fields are to be seen at once.
    await page.setViewportSize({ width: 1800, height: 2600 })
    await addEntries(page, fieldsIn('cells'))
    // A walker belongs to one page, so a page that is opened again needs a new one.
    walker = new Walker(page, random)
    await openFresh()
    if (WALK_DELAY)
      await page.route(/sysrun|sysdesign/, async (route) => {
        // Each request gets its own delay, so answers can overtake one another. This chance does
        // not come from the seed, and such a run cannot be repeated exactly.
        await new Promise((goOn) => setTimeout(goOn, Math.random() * Number(WALK_DELAY)))
        await route.continue()
      })
  }
  await start()
  async function goOn(): Promise<void> {
    const isBegun = await begin()
    await change()
    await walker.press('保存', isShown)
    const key = await ask<string>('entries.host().data.keyid')
    // New and copied records get keys of their own and can be opened in later rounds.
    if (!keys.includes(key)) keys.push(key)
    const isSaved = await isRight(storedRows(key))
    await findStrays(storedRows(key))
    // Starts from a fresh page after a fault, so that the same wrong state is not reported again
    // and again, and now and then without one, to see the record as a newly opened page shows it.
    if (!isBegun || !isSaved || !walker.below(5)) {
      await openFresh(key)
      // The acts belong to the page that is gone and would mislead in later reports.
      walker.acts.length = 0
      await isRight(storedRows(key))
    }
  }
  for (let saves = 0; saves < Number(WALK_SAVES); saves++) {
    try {
      await goOn()
    } catch (error) {
      // A longer hunt goes on.
      if (!WALK_LOG) throw error
      tell([String(error), ...walker.acts.slice(-5).map(({ text }) => text)])
      // After an error the state of the page is unknown, so it is given up and the remaining saves
      // go on with another.
      await page.close()
      await start()
    }
  }
  // Comparing the joined text with an empty one makes the failure message show all the faults.
  expect(faults.join('\n')).toBe('')
}, 3_600_000)
