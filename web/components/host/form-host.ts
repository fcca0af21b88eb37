/*
 * Makes the host of a business form by handing a fixed list of features, with the caller's
 * options, to `createHost`. Each feature is a function that takes the host and returns the members
 * it adds, so a new one needs its entry here and its type in `FormMembers`.
 */
import { approval } from './approval'
import { batchImport } from './imports/batch-import'
import { buttons } from './buttons'
import { commands } from './commands'
import { createHost } from './create-host'
import { drafts } from './drafts'
import { edits } from './edits'
import { excelImport } from './imports/excel-import'
import { formulaDialog } from './formula'
import type { FormHost, HostOptions } from './host'
import { listExport } from './list-export'
import { load } from './load'
import { previews } from './previews'
import { printing } from './printing'
import { record } from './record'
import { references } from './references'
import { rows } from './rows'
import { rules } from './rules'
import { save } from './save'

/** What a form can do beyond any host. */
const formFeatures = [
  load,
  edits,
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
] as const

/** Whoever makes it calls `leave` at its end. */
export function createFormHost(options: Partial<HostOptions>): FormHost {
  // Spread last, the options would win over `features`, but `HostOptions` declares no such key.
  return createHost({ features: formFeatures, ...options })
}
