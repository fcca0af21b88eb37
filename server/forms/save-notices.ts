import type { Sentence, Words } from '../../common/sentence'
import { companyOf } from '../company/company'
import { stopsIn } from '../flows/obstacles'
import type { Caller } from '../rights/forms'
import { designOf, formsOf } from '../rights/stored-forms'
import { filterGaps, misnamedFilters } from './idle-filters'
import { limitGaps } from './limit-gaps'
import { lostNames } from './lost-names'
import { lostForms, lostImageMenus, mixedForms, staleLists } from './opened-forms'
import { referenceGaps } from './reference-gaps'
import { refusedRecords } from './refused-records'
import { restrictedElsewhere } from './restricted-buttons'
import { lostWith } from './suspending'

/**
 * What whoever saves a design has to know of it. Called before the save, it gives what tells afterwards: what worked before
 * and doesn't any more, and what the design lacks each time.
 */
export function saveNotices(caller: Caller, id: string, kind: string): () => Promise<Words[]> {
  const { db } = caller
  const model = companyOf(db).models.get(formsOf(db).get(id)?.models[0] ?? '')
  const troubles = (): Sentence[] => [
    ...stopsIn(caller, id),
    ...(formsOf(db).get(id)?.isSuspended ? lostWith(db, id) : []),
    ...mixedForms(db, id),
    ...restrictedElsewhere(db, id),
  ]
  const before = new Set(troubles().map(String))
  const lost = model ? [lostNames(db, model, id), refusedRecords(db, model, id)] : []
  return async () => {
    const { list, form } = designOf(db, id) ?? {}
    return [
      ...troubles().filter((trouble) => !before.has(String(trouble))),
      ...lost.flatMap((tell) => tell()),
      ...lostImageMenus(db, list),
      ...(await misnamedFilters(caller, id)),
      ...lostForms(db, [list, form], kind),
      ...referenceGaps(caller, id, list),
      // A part belongs to the page around it.
      ...(kind === 'part' ? [] : [...staleLists(db, id), ...filterGaps(db, id), ...limitGaps(caller, id)]),
    ]
  }
}
