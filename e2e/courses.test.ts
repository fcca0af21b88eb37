import { appendFileSync, rmSync } from 'node:fs'
import { afterAll, expect, test } from 'vitest'
import { makeCompany, openRecords } from './courses/company'
import { Stage } from './courses/stage'
import { stepsFrom } from './courses/walker'
import { prepareWalks } from './walks'

/** For longer hunts: the first seed, how many courses of how many steps, and a file that gets each fault at once. */
const { WALK_SEED = '1', WALK_COURSES = '5', WALK_STEPS = '40', WALK_LOG } = process.env

const folder = makeCompany()
const { server, openAs } = prepareWalks({ COMPANY_DIR: folder })
const db = openRecords(server.file(''), folder)
afterAll(() => {
  db.close()
  rmSync(folder, { recursive: true })
})

test('each order holds what was entered into it, whatever windows it was opened in', async () => {
  const page = await openAs('bo', '/index')
  const stage = await Stage.open(page.context(), server.page('/show?formid=order&key=order-1'), db)
  await page.close()
  const faults: string[] = []
  for (let course = 0; course < Number(WALK_COURSES); course++) {
    const seed = Number(WALK_SEED) + course
    const steps = stepsFrom(seed, Number(WALK_STEPS))
    const found = await stage.walk(steps)
    if (found.fault === undefined) continue
    const shortest = await stage.walk(await stage.shorten(steps))
    const { acts, fault } = shortest.fault === undefined ? found : shortest
    faults.push([`seed ${seed}`, ...acts, fault].join('\n    '))
    if (WALK_LOG) appendFileSync(WALK_LOG, faults.at(-1) + '\n\n')
  }
  expect(faults.join('\n')).toBe('')
}, 3_600_000)
