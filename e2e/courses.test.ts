/*
 * Walks courses of steps through orders in a browser and expects that none ends with a fault.
 * Steps are numbers derived from a seed, so a course can be walked again, which `shorten` needs to
 * try it with fewer steps. Each walk puts the records back and opens a new page, but server and
 * browser context are shared, so walks run one after the other. Faults are gathered over all
 * courses and compared at the end.
 */
import { appendFileSync, rmSync } from 'node:fs'
import { afterAll, expect, test } from 'vitest'
import { files } from './courses/company'
import { addCourse } from './courses/page'
import { openRecords } from './courses/records'
import { addTime } from './courses/time'
import { OrderWalker } from './courses/walker'
import { writeCompany } from './own-company'
import { prepareWalks } from './walks'

/** For longer hunts: the first seed, how many courses of how many steps, and a file that gets each fault at once. */
const { WALK_SEED = '103', WALK_COURSES = '2', WALK_STEPS = '40', WALK_LOG } = process.env

const folder = writeCompany(files)
const { server, openAs } = prepareWalks({ COMPANY_DIR: folder })
/**
 * Runs while this module loads, before its hooks and tests, because the records have to be
 * prepared before the server starts.
 */
const records = openRecords(server.file(''), folder)
afterAll(() => {
  records.close()
  rmSync(folder, { recursive: true })
})

test('each order holds what was entered into it, whatever windows it was opened in', async () => {
  const start = await openAs('bo', '/index')
  const context = start.context()
  // Init scripts reach documents that are loaded after they were added, so the pages of `walk` get
  // the new time, and this sign-in went by the real one.
  await start.close()
  await addTime(context)
  await addCourse(context)

  /** What was done, and what was wrong in the end. */
  async function walk(steps: readonly number[]): Promise<string[] | undefined> {
    records.reset()
    const page = await context.newPage()
    await page.goto(server.page('/index'))
    // The clock of the page stands still by itself. Each try lets 100 ms go by, without which
    // timers and answers that the condition depends on would not come.
    const until = async (isSo: string) => {
      while (!(await page.evaluate(`time.pass(100).then(() => Boolean(${isSo}))`))) continue
    }
    await until('window.framehost?.tabs.length && !framehost.isloading')
    const first = { ccode: 'order-1', cname: 'order-1', cpage: '#/show?formid=order&key=order-1' }
    await page.evaluate(`framehost.openTab(${JSON.stringify(first)})`)
    await until('course.front.activehost?.data?.keyid')
    const walker = new OrderWalker(page, records)
    let fault: string | undefined
    try {
      // The first fault ends the course; `look` compares at the end only if no step has found one.
      // An exception counts as a fault, too.
      for (const step of steps) if ((fault = await walker.take(step))) break
      fault ??= await walker.look()
    } catch (error) {
      fault = String(error)
    }
    await page.close()
    return fault ? [...walker.acts.map(({ text }) => text), fault] : undefined
  }

  /** Leaves out steps that a fault doesn't need. */
  async function shorten(steps: readonly number[]): Promise<readonly number[]> {
    let left = steps
    // 40 steps are tried without pieces of 20, then 10, 5, 3, 2 and 1. Going from the end to the
    // front keeps the places before a removed piece valid.
    for (let size = left.length; size > 1;) {
      size = Math.ceil(size / 2)
      for (let end = left.length; end > 0; end -= size) {
        const fewer = left.filter((_step, place) => place < end - size || place >= end)
        if (await walk(fewer)) left = fewer
      }
    }
    return left
  }

  const faults: string[] = []
  for (let course = 0; course < Number(WALK_COURSES); course++) {
    const seed = Number(WALK_SEED) + course
    // Seed 103 gives 103000 to 103039. Up to 1000 steps, no two courses share a number.
    const steps = Array.from({ length: Number(WALK_STEPS) }, (_step, place) => seed * 1000 + place)
    const found = await walk(steps)
    if (!found) continue
    // Shortening repeats the course many times, so it is done for a log only. If the last walk
    // finds nothing, the line below falls back to what was found first.
    const shortest = WALK_LOG && (await walk(await shorten(steps)))
    faults.push([`seed ${seed}`, ...(shortest || found)].join('\n    '))
    if (WALK_LOG) appendFileSync(WALK_LOG, faults.at(-1) + '\n\n')
  }
  expect(faults.join('\n')).toBe('')
}, 3_600_000)
