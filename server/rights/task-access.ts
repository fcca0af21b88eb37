import type { Db, Sql } from '../core/database'

/** What is left out may be anything. */
interface Subject {
  form?: string
  model?: string
  key?: string
}

/** What the server did by itself stands under the submitter's name and is no task of theirs. */
const reached = `from flow_tasks t join flow_runs r on r.id = t.run
  where t.person = ? and t.arrived <> '' and t.kind <> 'auto'`

/**
 * Whether a task or notice on such a record has ever reached the person. Tasks that are done count too: people look
 * again at what they have decided.
 */
export function hasTask(db: Db, person: string, { form, model, key }: Subject): boolean {
  const found = db.one(
    `select 1 ${reached}
       and r.form = coalesce(?, r.form) and r.model = coalesce(?, r.model) and r.record_key = coalesce(?, r.record_key)
     limit 1`,
    person,
    form ?? null,
    model ?? null,
    key ?? null,
  )
  return found !== undefined
}

/** The keys of a model's records on which the person has, or had, a task. */
export const taskRecords = (person: string, model: string): Sql => ({
  text: `select r.record_key ${reached} and r.model = ?`,
  values: [person, model],
})
