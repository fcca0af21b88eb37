import type { Db } from '../core/database'
import { bare, flag, operation, rawText, reply } from '../core/operation'
import { storeRow } from '../core/rows'
import { saveShared, stamped, stampOf, type SharedRow } from '../core/stamps'

/** The style sheet of all pages. */
export function globalCss(db: Db): string {
  return readText(db, 'css')
}

export const textRow = (name: string): SharedRow => ({ table: 'platform_texts', key: { name } })

/** One of the texts of which there is one for the whole platform. */
export function readText(db: Db, name: string): string {
  return db.value('select content from platform_texts where name = ?', name) ?? ''
}

export const storeText = (db: Db, name: string, content: string): void =>
  storeRow(db, 'platform_texts', { name }, { content })

export const cssOperations = [
  // Pages take the text as it is; an envelope comes for those who ask for the stamp.
  operation('sysrun_getcss', { fields: { stamp: flag }, right: 'open' }, ({ stamp }, { db }) =>
    stamp ? reply({ result: globalCss(db), stamp: stampOf(db, textRow('css')) }) : bare(globalCss(db)),
  ),
  operation(
    'sysrun_savecss',
    { fields: { data: rawText, ...stamped }, right: 'designer', changes: 'again' },
    ({ data, ...sent }, context) =>
      reply({ stamp: saveShared(textRow('css'), { content: data }, sent, context) }),
  ),
]
