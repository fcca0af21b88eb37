import { companyOf } from '../company/company'
import { bodyTableOf, tableOf, type ModelField } from '../company/model'
import type { Db, Row } from '../core/database'
import type { Caller } from '../rights/forms'
import { sumRows, type Selection } from './selection'

interface Totals {
  count: number
  sums: Row
}

interface Remembered extends Totals {
  writes: number
}

const remembered = new WeakMap<Db, Map<string, Remembered>>()
const mostRemembered = 500
/** In characters. Longer questions are hardly asked twice. */
const longestQuestion = 4000
/** What gives another answer at another time: functions without an argument take the present one, too. */
const changing = /'now'|\bcurrent_|\brandom|\(\s*\)/i

/**
 * The number of a list's rows, and the sums of some fields over all of them. They take the longest of all that a page
 * of a long list needs, so they are taken anew only after its tables were written to.
 */
export async function totalsOf(caller: Caller, selection: Selection, fields: ModelField[]): Promise<Totals> {
  const { db } = caller
  const { text, values } = selection.from
  const question = JSON.stringify([text, values, fields.map(({ name }) => name)])
  if (question.length > longestQuestion || changing.test(text)) return sumRows(caller, selection, fields)

  const known = remembered.get(db) ?? new Map<string, Remembered>()
  remembered.set(db, known)
  const writes = db.writesTo(tablesIn(db, text))
  const found = known.get(question)
  if (found?.writes === writes) return found
  const { count, sums } = await sumRows(caller, selection, fields)
  known.delete(question)
  known.set(question, { count, sums, writes })
  for (const oldest of known.keys()) {
    if (known.size <= mostRemembered) break
    known.delete(oldest)
  }
  return { count, sums }
}

/** All words of a query, among them its tables. Rows go with their record, when nothing is written to their own table. */
function tablesIn(db: Db, sql: string): Set<string> {
  const words = new Set(sql.toLowerCase().match(/\w+/g))
  for (const model of companyOf(db).models.values()) {
    if (model.bodies?.some((body) => words.has(bodyTableOf(body).toLowerCase()))) words.add(tableOf(model))
  }
  return words
}
