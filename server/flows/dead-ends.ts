/*
 * Tries a flow on the newest records of its model, following each from the start node with its own
 * values. The first that finds no way gives one sentence with its name and the fault; otherwise
 * the list is empty.
 */
import { faultIn } from '../../common/fault'
import { say, typed, type Sentence } from '../../common/sentence'
import { tableOf, type DataModel } from '../company/model'
import type { Db } from '../core/database'
import type { Lookups } from '../core/lookups'
import { quoteName } from '../core/quote-name'
import { valuesOf } from './approvers'
import type { Flow } from './flow'
import { matcherOf } from './matching'
import { wayAfter } from './route'

interface Publication {
  db: Db
  lookups: Lookups
  now: Date
}

const mostTried = 20

/** Branches easily leave out some records, whose writers would be told. The last ones are tried. */
export function deadEnds(flow: Flow, model: DataModel, { db, lookups, now }: Publication): Sentence[] {
  const start = flow.nodeList.find(({ meta }) => meta.prop === 'start')?.id ?? ''
  // The limit applies before the makers are checked: if 5 of the newest 20 have makers missing
  // from people, 15 are tried.
  const records = db.all<{ key: string; name: string; person: string }>(
    `select * from
       (select keyid as key, ${quoteName(model.key)} as name, zolva_maker as person from ${tableOf(model)}
        order by rowid desc limit ${mostTried})
     where person in (select code from people)`,
  )
  for (const { key, name, person } of records) {
    const values = valuesOf(lookups, { model, key, person, now })
    const meets = matcherOf({ db, lookups, model, key, values })
    // The record's maker stands in as approver everywhere, so no real approvers are looked up
    // here.
    const fault = faultIn(() => wayAfter(flow, start, { meets, peopleAt: () => [[person]] }))
    if (fault) return [say`像“${typed(name)}”这样的单据不能提交：${fault}`]
  }
  return []
}
