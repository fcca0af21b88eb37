import type { Db, Sql } from '../core/database'
import type { User } from '../core/operation'
import { mayUse } from '../core/rights'

/** A form, a model, or one record of a model. */
type Subject = { form: string } | { model: string; key?: string }

/** What the server did by itself stands under the submitter's name and is no task of theirs. */
const reached = "t.arrived <> '' and t.kind <> 'auto'"

type Reader = Pick<User, 'code' | 'rights'>

/** Whose tasks open records to somebody: administrators hand over those of people who have left. */
const whose = (user: Reader): Sql => ({
  text: "t.person in (select ? union all select code from people where kind = 'gone' and ?)",
  values: [user.code, Number(mayUse(user, 'admin'))],
})

/**
 * Whether a task or notice on such a record has ever reached the person. Tasks that are done count too: people look
 * again at what they have decided.
 */
export function hasTask(db: Db, user: Reader, subject: Subject): boolean {
  if ('form' in subject)
    return db.has('select 1 from task_forms where person = ? and form = ?', user.code, subject.form)
  const { model, key } = subject
  if (key === undefined)
    return db.has('select 1 from task_forms where person = ? and model = ?', user.code, model)
  const { text, values } = whose(user)
  // "cross": from the record to its tasks. The other way leads through all tasks that the person ever had.
  return db.has(
    `select 1 from flow_runs r cross join flow_tasks t on t.run = r.id
     where r.model = ? and r.record_key = ? and ${text} and ${reached} limit 1`,
    model,
    key,
    ...values,
  )
}

/** Whether the person has submitted a record in this form, or any at all. */
export function hasSubmitted(db: Db, user: Reader, form: string, key = ''): boolean {
  return db.has(
    "select 1 from flow_runs where submitter = ?1 and form = ?2 and ?3 in ('', record_key) limit 1",
    user.code,
    form,
    key,
  )
}

/** Notes where the tasks of a run have reached people; without one, those of all runs. */
export function noteTasks(db: Db, run?: number): void {
  db.run(
    `insert or ignore into task_forms (person, form, model)
     select distinct t.person, r.form, r.model from flow_tasks t join flow_runs r on r.id = t.run
     where ${reached} ${run === undefined ? '' : 'and t.run = ?'}`,
    ...(run === undefined ? [] : [run]),
  )
}

/** For the data of versions that took no notes. */
export function noteEarlierTasks(db: Db): void {
  if (!db.has('select 1 from task_forms limit 1')) noteTasks(db)
}

/** The keys of a model's records on which the person has, or had, a task. */
export function taskRecords(user: Reader, model: string): Sql {
  const { text, values } = whose(user)
  return {
    // "cross": from the tasks to their records. The other way leads through all that were ever submitted.
    text: `select r.record_key from flow_tasks t cross join flow_runs r on r.id = t.run
      where ${text} and ${reached} and r.model = ?`,
    values: [...values, model],
  }
}
