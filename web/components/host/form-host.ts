import { approval } from './approval'
import { batchImport } from './imports/batch-import'
import { buttons } from './buttons'
import { commands } from './commands'
import { dataSets } from './data-sets'
import { hostDialogs } from './dialogs'
import { drafts } from './drafts'
import { excelImport } from './imports/excel-import'
import { formulaDialog } from './formula'
import type { HostFeature } from './host'
import { listExport } from './list-export'
import { lists } from './lists'
import { load } from './load'
import { look } from './look'
import { members } from './members'
import { previews } from './previews'
import { printing } from './printing'
import { record } from './record'
import { references } from './references'
import { rows } from './rows'
import { rules } from './rules'
import { save } from './save'
import { walks } from './walks'

/** What a form can do. */
export const formFeatures: readonly HostFeature<object>[] = [
  walks,
  look,
  members,
  load,
  dataSets,
  lists,
  hostDialogs,
  record,
  save,
  rows,
  rules,
  buttons,
  references,
  drafts,
  commands,
  approval,
  printing,
  listExport,
  formulaDialog,
  previews,
  excelImport,
  batchImport,
]
