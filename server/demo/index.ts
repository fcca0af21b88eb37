/*
 * Puts the demo company together from its folder and its own code. Fields after the spread replace
 * the folder's, and an action here replaces one of the same name there.
 */
import type { Company } from '../company/company'
import { companyIn } from '../setup/company-in'
import { actions } from './actions'
import { begin } from './begin'
import { fillConnections } from './connections'
import { demoPath } from './files'
import { flowComponents } from './flow-components'
import { fillMails } from './mails'
import { demoRows } from './rows'

const inFolder = companyIn(demoPath)

/** The demo company: this folder, and what the server does for it alone. */
export const demoCompany: Company = {
  ...inFolder,
  platformName: '禾屿川业务平台',
  isForTrial: true,
  timeZone: 'Asia/Shanghai',
  actions: new Map([...inFolder.actions, ...actions]),
  flowComponents,
  rows: demoRows,
  begin,
  async fillFolder(db, dataFolder, now) {
    // Both steps pass over what an earlier start has finished, so they can run again.
    await fillMails(db, dataFolder, now)
    fillConnections(dataFolder)
  },
}
