/** Tasks that wait for people who have left: somebody else has to hand them over. */
import { say, typed } from '../../common/sentence'
import { colleagues, hasLeft } from '../company/colleagues'
import { companyOf } from '../company/company'
import { tableOf } from '../company/model'
import type { Db } from '../core/database'
import { refuse, type CallContext } from '../core/operation'
import { personName } from '../core/person-name'
import { mayUse } from '../core/rights'
import type { approvalRecords } from './history'
import type { Run } from './runs'

type Caller = Pick<CallContext, 'db' | 'user'>

/** Administrators may, and everybody whom this flow has asked to decide on the record. */
const mayHandOver = (run: Run, { db, user }: Caller): boolean =>
  mayUse(user, 'admin') ||
  db.has(
    `select 1 from flow_tasks where run = ? and person = ? and kind in ('approval', 'work') and arrived <> ''`,
    run.id,
    user.code,
  )

export function checkHandOver(run: Run, approver: string, caller: Caller): void {
  if (!hasLeft(caller.db, approver))
    refuse(say`${typed(personName(caller.db, approver))}没有离职，只能由本人转审`)
  if (!mayHandOver(run, caller)) refuse('只有管理员和这张单据的审批人可以转审离职人员的任务')
}

/** The steps of a record's way, which say where the caller may hand one over. */
export function withHandOver(steps: ReturnType<typeof approvalRecords>, run: Run, caller: Caller) {
  const isStranded = steps.some(({ bleft }) => bleft === '1')
  const may = isStranded && mayHandOver(run, caller)
  return steps.map((step) => ({ ...step, bredirect: may ? step.bleft : '0' }))
}

const mostNamed = 10

/** Whoever reads the start's messages can see to it that these records go on. */
export function strandedTasks(db: Db): string[] {
  const inUse = [...companyOf(db).models.values()].filter(({ flow }) => flow).map(({ code }) => code)
  const found = db.all<{ name: string; titles: string }>(
    `select p.name || ' (' || p.code || ')' as name, json_group_array(r.title) as titles
     from (select distinct run, person from flow_tasks where ready = 1 and kind <> 'notice') t
       join flow_runs r on r.id = t.run join people p on p.code = t.person
     where r.running = 1 and r.model in (select value from json_each(?)) and p.code not in (select code from ${colleagues})
     group by p.code order by p.code`,
    JSON.stringify(inUse),
  )
  return found.map(({ name, titles }) => {
    const named = someOf(JSON.parse(titles) as string[])
    return `${name} has left, and approvals wait for them: ${named}. An administrator hands each over on the record's page: "Hand over" (转审) beside the name`
  })
}

function someOf(records: string[]): string {
  const others = records.length - mostNamed
  return records.slice(0, mostNamed).join(', ') + (others > 0 ? ` and ${others} more` : '')
}

/** Records that came back to people who have left: the same reader finds somebody else for them. */
export function unclaimedRecords(db: Db): string[] {
  const found = [...companyOf(db).models.values()]
    .filter(({ flow }) => flow)
    .flatMap((model) =>
      db.all<{ id: number; name: string }>(
        `select r.id, r.title || ' (' || p.name || ')' as name from people p join flow_runs r on r.submitter = p.code
           join ${tableOf(model)} v on v.keyid = r.record_key and v.cversion = r.id
         where p.kind = 'gone' and r.model = ? and v.cstate in ('退回', '驳回')`,
        model.code,
      ),
    )
    .sort((one, other) => other.id - one.id)
  if (!found.length) return []
  const named = someOf(found.map(({ name }) => name))
  return [
    `What approvers have sent back to people who have left waits for nobody: ${named}. Somebody else corrects such a record and submits it, or deletes it`,
  ]
}
