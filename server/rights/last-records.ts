import { tableOf, type DataModel } from '../company/model'
import { isClosedTo } from '../core/rights'
import { quoteName } from '../core/quote-name'
import type { Caller } from './forms'

export interface LastRecord {
  key: string
  /** Its number, or whatever people know it by. */
  name: string
  /** Who has entered it. */
  person: string
}

/** Designers read what their conditions would do to the last records, unless the data model is closed to them. */
export const lastRecords = ({ db, user }: Caller, model: DataModel): LastRecord[] =>
  isClosedTo(user, model.rights)
    ? []
    : db.all<LastRecord>(
        `select keyid as key, ${quoteName(model.key)} as name, zolva_maker as person from ${tableOf(model)}
         order by rowid desc limit 20`,
      )
