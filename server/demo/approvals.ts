import { readdirSync, readFileSync } from 'node:fs'
import dayjs from 'dayjs'
import type { Db } from '../core/database'
import { decide, type Decision } from '../flows/decisions'
import type { Flow } from '../flows/flow'
import { publishFlow, submit } from '../flows/runs'
import { findModel } from '../records/models'
import { readDemoFile } from './files'

type Actions = Decision['action'][]

/** What became of requests, in turn. Decisions that nobody has to make are left out. */
const settled: Actions[] = [['agree', 'agree'], ['agree', 'agree'], ['reject'], ['agree', 'agree'], ['back']]
const recent: Actions[] = [[], ['agree'], [], ['agree', 'agree'], [], ['agree', 'reject']]
const recentCount = 15

const opinions: Record<Decision['action'], string> = {
  agree: '同意',
  reject: '本月预算已经用完，请下月再申请',
  back: '请补充用途说明',
  return: '请再核对',
}

interface Request {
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
    const model = findModel(file.replace(/\.json$/, ''))
    publishFlow(db, model, readDemoFile<Flow>(`flows/${file}`), published)
  }

  const picture = readFileSync(new URL('signature.png', import.meta.url), 'base64')
  const requests = db.all<Request>(
    'select keyid, people.code as person, ddate from vo_request join people on people.name = cperson order by ccode',
  )
  requests.forEach(({ keyid, person, ddate }, index) => {
    const isRecent = index >= requests.length - recentCount
    // Some are still being written.
    if (isRecent && index % 7 === 3) return
    const courses = isRecent ? recent : settled
    const first = dayjs(`${ddate} 09:10`)
    const submission = { key: keyid, form: 'request', urgent: index % 10 === 4 }
    submit(db, findModel('request'), submission, { person, now: first.toDate() })
    courses[index % courses.length]?.forEach((action, step) => {
      const task = db.one<Waiting>(
        `select r.id || '' as version, t.node, t.person from flow_tasks t join flow_runs r on r.id = t.run
         where r.record_key = ? and t.ready = 1`,
        keyid,
      )
      const now = first.add(3 + 20 * step, 'hour').toDate()
      const signature = task?.node === 'director' ? `data:image/png;base64,${picture}` : ''
      const decision = { action, memo: opinions[action], signature }
      if (task) decide(db, task, decision, { person: task.person, now })
    })
  })
  // What happened before the first start is no news to anybody.
  db.run("update flow_tasks set state = '已读', done = arrived where state = '未读'")
  db.run("update web_messages set shown = 1, read = 1 where address <> ''")
}
