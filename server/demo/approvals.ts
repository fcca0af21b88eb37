/*
 * Publishes each flow, then plays the demo records through the same submit and decide calls that
 * real use takes, with times counted from each record's date. A course, picked by a record's place
 * in code order, lists the decisions to make; the last records stay open or unsubmitted, so there
 * is work left to do. The flows have to be published before the first submission, and the marking
 * as read comes last because it covers what the submissions have produced.
 */
import { readdirSync, readFileSync } from 'node:fs'
import dayjs from 'dayjs'
import { findModel } from '../company/company'
import type { Db } from '../core/database'
import { decide, type Decision } from '../flows/decisions'
import type { Flow } from '../flows/flow'
import { publishFlow, submit } from '../flows/runs'
import { readDemoFile } from './files'

type Actions = Decision['action'][]

/** What became of records, in turn. Decisions that nobody has to make are left out. */
const settled: Actions[] = [['agree', 'agree'], ['agree', 'agree'], ['reject'], ['agree', 'agree'], ['back']]
/**
 * An empty list is a record that was submitted and still waits for its first decision.
 */
const recent: Actions[] = [[], ['agree'], [], ['agree', 'agree'], [], ['agree', 'reject']]

/** Without a course a record is still being written. */
type CourseOf = (place: number, count: number) => Actions | undefined

/**
 * Of 40 records, place 24 is still settled and sent back (24 % 5 = 4), place 29 is agreed to and
 * then rejected (29 % 6 = 5), and place 31 is not submitted (31 % 7 = 3).
 */
const requestCourse: CourseOf = (place, count) => {
  if (place < count - 15) return settled[place % settled.length]
  return place % 7 === 3 ? undefined : recent[place % recent.length]
}

/**
 * Of 20 orders, places 0 to 10 are agreed to, 11 to 13 wait, and 14 to 19 are still being written.
 */
const orderCourse: CourseOf = (place, count) => {
  if (place < count - 9) return ['agree']
  return place < count - 6 ? [] : undefined
}

const opinions: Record<Decision['action'], string> = {
  agree: '同意',
  reject: '本月预算已经用完，请下月再申请',
  back: '请补充用途说明',
  return: '请再核对',
}

const signedSteps = ['director', 'manager']

interface Written {
  keyid: string
  person: string
  ddate: string
}

interface Waiting {
  version: string
  node: string
  person: string
}

/** Publishes the demo company's flows and lets its people submit and decide as they would at work. */
export function fillApprovals(db: Db): void {
  const published = new Date('2026-01-01T08:00:00')
  for (const file of readdirSync(new URL('flows', import.meta.url))) {
    // A flow's file is named after its model.
    const model = findModel(db, file.replace(/\.json$/, ''))
    publishFlow(db, model, readDemoFile<Flow>(`flows/${file}`), published)
  }

  approve(db, 'request', 'cperson', requestCourse)
  approve(db, 'order', 'csalesname', orderCourse)
  // What happened before the first start is no news to anybody.
  db.run("update flow_tasks set state = '已读', done = arrived where state = '未读'")
  // Messages with an empty address keep their state.
  db.run("update web_messages set shown = 1, read = 1 where address <> ''")
}

/**
 * The model and the writer's field go into the SQL as text, so they must be fixed names. Records
 * whose writer isn't among the people drop out of the join and don't count as places.
 */
function approve(db: Db, model: string, writerField: string, courseOf: CourseOf): void {
  const picture = readFileSync(new URL('signature.png', import.meta.url), 'base64')
  const records = db.all<Written>(
    `select keyid, people.code as person, ddate from vo_${model} join people on people.name = ${writerField}
     where cstate = '' order by ccode`,
  )
  records.forEach(({ keyid, person, ddate }, place) => {
    const course = courseOf(place, records.length)
    if (!course) return
    const first = dayjs(`${ddate} 09:10`)
    const submission = { key: keyid, form: model, urgent: place % 10 === 4 }
    submit(db, findModel(db, model), submission, { person, now: first.toDate() })
    course.forEach((action, step) => {
      // Looked up anew at each step, since a decision can move the run on to another node and
      // person. Without a ready task the step is passed over.
      const task = db.one<Waiting>(
        `select r.id || '' as version, t.node, t.person from flow_tasks t join flow_runs r on r.id = t.run
         where r.record_key = ? and t.ready = 1`,
        keyid,
      )
      if (!task) return
      // Counted from 09:10, the first decision falls at 12:10 that day and the second at 08:10 on
      // the next.
      const now = first.add(3 + 20 * step, 'hour').toDate()
      const signature = signedSteps.includes(task.node) ? `data:image/png;base64,${picture}` : ''
      decide(db, task, { action, memo: opinions[action], signature }, { person: task.person, now })
    })
  })
}
