import { companyOf } from '../company/company'
import type { Db } from '../core/database'
import { outdatedFlows } from '../flows/outdated'
import { strandedTasks, unclaimedRecords } from '../flows/stranded'
import { outdatedGrants } from '../rights/button-rights'
import { lostData } from './lost-data'
import { missingPages } from './missing-pages'
import { outdatedForms } from './outdated-forms'
import { namesakes } from './record-names'
import { unreachablePeople } from './unreachable'

/** What a start goes on with, although somebody will miss it: each in a line. */
export const slipsIn = (db: Db): string[] => [
  ...companyOf(db)
    .folder.unread()
    .map((file) => `Nothing reads ${file}: is its name right?`),
  ...missingPages(db),
  ...lostData(db),
  ...strandedTasks(db),
  ...unclaimedRecords(db),
  ...outdatedForms(db),
  ...outdatedFlows(db),
  ...outdatedGrants(db),
  ...unreachablePeople(db),
  ...namesakes(db),
]
