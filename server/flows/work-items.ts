import { say, typed, type Words } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import { beginningOf } from '../company/beginnings'
import { companyOf } from '../company/company'
import { tableOf, type DataModel, type ModelField } from '../company/model'
import { shownParts } from '../company/shown'
import type { Db } from '../core/database'

/** A record that its way through a flow has brought before somebody. */
export interface WorkItem {
  cvoucherno: string
  cvoucherid: string
  [column: string]: string
}

/** What all lists tell of a record on its way. */
export const runColumns = `r.model as cvoucherno, r.record_key as cvoucherid, r.id || '' as cversion,
  r.form as cformid, r.said, r.record_key as keyid, p.name as ccommit, r.submitted as dcommit`
export const submittedRuns = 'flow_runs r join people p on p.code = r.submitter'

export const taskColumns = `${runColumns}, t.node as cnodeid`
export const tasks = `${submittedRuns} join flow_tasks t on t.run = r.id`

/** Of each field in a summary, in characters. */
const longestPart = 1000

/** The approval state of an item's record, and what it is about; nothing when it was deleted. */
export function describeRecord(
  db: Db,
  { cvoucherno, cvoucherid }: Pick<WorkItem, 'cvoucherno' | 'cvoucherid'>,
): { state: string; summary: Words } | undefined {
  const model = companyOf(db).models.get(cvoucherno)
  if (!model) return undefined
  const fields = summaryFields(model)
  const columns = fields.map((field) => beginningOf(field, longestPart + 1))
  const state = model.flow ? ['cstate'] : []
  const record = db.one(
    `select ${['keyid', ...state, ...columns].join(', ')} from ${tableOf(model)} where keyid = ?`,
    cvoucherid,
  )
  if (!record) return undefined
  const summary = fields
    .filter(({ name }) => (record[name] ?? '') !== '')
    .map((field) => {
      const shown = shownParts(field, record[field.name] ?? null)
      const parts = shown.map((part) =>
        typeof part === 'string' ? part : typed(shortened(part.typed, longestPart)),
      )
      return say`${field.title}：${parts}`
    })
    .reduce<Words>((before, next) => (before ? say`${before}，${next}` : next), '')
  return { state: String(record.cstate ?? ''), summary }
}

/** What a record is about: what its model says, or else its first fields behind the one that names it. */
function summaryFields({ key, fields, summary }: DataModel): ModelField[] {
  if (!summary) return fields.filter(({ name }) => name !== key).slice(0, 3)
  return summary.flatMap((name) => fields.find((field) => field.name === name) ?? [])
}
