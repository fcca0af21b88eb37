import { once } from '../../common/read-once'
import { say, typed, type Words } from '../../common/sentence'
import { beginningOf } from '../company/beginnings'
import { companyOf } from '../company/company'
import { tableOf, type DataModel, type ModelField } from '../company/model'
import type { Source } from '../company/source'
import { plainParts, withAffixes } from '../company/value-words'
import type { Db } from '../core/database'
import { mapInPieces } from '../core/pace'
import { piecesOf } from '../core/said'
import type { Caller } from '../rights/forms'
import { soon, withFormWords } from '../form-words/shown-fields'
import { withTitles } from '../form-words/titles'
import { withoutHidden } from './record-task'
import { titleOf } from './runs'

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

/** A record as people read of it before they open it. */
export interface Described {
  /** Where it stands. */
  state: string
  /** What the record is about. */
  summary: Words
}

const deleted: Described = { state: '已删除', summary: '' }

/** Tells of each of these items what people read of its record. */
export async function recordDescriber(
  caller: Caller,
  items: readonly WorkItem[],
): Promise<(item: WorkItem) => Described> {
  const { db, user } = caller
  const known = new Map<string, DataModel>()
  const until = soon()
  const placeOf = ({ cvoucherno, cformid = '' }: WorkItem) => `${cvoucherno} ${cformid}`
  for (const item of items) {
    const place = placeOf(item)
    const model = companyOf(db).models.get(item.cvoucherno)
    if (!model || known.has(place)) continue
    const form = item.cformid
    const fields = summaryFields(withTitles(db, model, form))
    const rowsOf = once(() =>
      db.all(
        `select ${beginningsOf(fields)} from ${tableOf(model)} where keyid in (select value from json_each(?))`,
        JSON.stringify(items.filter((each) => placeOf(each) === place).map(({ cvoucherid }) => cvoucherid)),
      ),
    )
    known.set(place, await withFormWords(caller, { ...model, fields, bodies: [] }, rowsOf, { form, until }))
  }
  const shownOf = withoutHidden(db, user.code)
  return (item) => {
    const model = known.get(placeOf(item))
    return model ? describeRecord(db, shownOf(model, item.cvoucherid), item) : deleted
  }
}

/**
 * A list of its reader's tasks says of each what its record is about: its query takes that as a parameter, so that people
 * sort and search by it.
 */
export async function withSummaries(source: Source, caller: Caller): Promise<Source> {
  if (!Object.hasOwn(source.params, 'summaries')) return source
  const waiting = caller.db.all<WorkItem & { id: number; title: string; said: string }>(
    `select ${taskColumns}, t.id, r.title from ${tasks} where t.person = ? and t.ready = 1`,
    caller.user.code,
  )
  const describe = await recordDescriber(caller, waiting)
  const summaries = await mapInPieces(waiting, (item) => {
    const { summary } = describe(item)
    return [item.id, String(summary), piecesOf(titleOf(item), summary)]
  })
  return { ...source, params: { ...source.params, summaries: JSON.stringify(summaries) } }
}

const beginningsOf = (fields: readonly ModelField[]) =>
  ['keyid', ...fields.map((field) => beginningOf(field, longestPart + 1))].join(', ')

function describeRecord(db: Db, model: DataModel, { cvoucherid: key = '', cversion }: WorkItem): Described {
  const { fields } = model
  const state = model.flow ? 'cstate, cversion, ' : ''
  const record = db.one(`select ${state}${beginningsOf(fields)} from ${tableOf(model)} where keyid = ?`, key)
  if (!record) return deleted
  const summary = fields
    .filter(({ name }) => (record[name] ?? '') !== '')
    .flatMap((field) => {
      const shown = plainParts(field, record[field.name] ?? null, longestPart).map((part) =>
        typeof part === 'string' ? part : typed(withAffixes(field, part.typed)),
      )
      return shown.length ? [say`${field.title}：${shown}`] : []
    })
    .reduce<Words>((before, next) => (before ? say`${before}，${next}` : next), '')
  // What somebody has decided on is no longer what the record says.
  const isFormer = cversion && record.cversion && record.cversion !== cversion
  return { state: isFormer ? '已重新提交' : String(record.cstate ?? '') || '待提交', summary }
}

/** What a record is about: what its model says, or else its first fields behind the one that names it. */
function summaryFields({ key, fields, summary }: DataModel): ModelField[] {
  if (!summary) return fields.filter(({ name }) => name !== key).slice(0, 3)
  return summary.flatMap((name) => fields.find((field) => field.name === name) ?? [])
}
