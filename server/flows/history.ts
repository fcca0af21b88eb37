/*
 * Turns the stored tasks of a run into the flat rows that clients show, and picks out the
 * sentences in them that the server wrote. The first function reads the people and files of all
 * tasks with one query each and joins them in memory. The second works on three fields of those
 * rows, so it depends on the states and memos as they are set there.
 */
import { addTo } from '../../common/add-to'
import { ownOpinions } from '../../common/flow/opinions'
import { withdrawnState } from '../../common/flow/way'
import { Sentence } from '../../common/sentence'
import type { Db } from '../core/database'
import { leaverMemo, passedBy, returnNote } from './engine'
import { isVote, nodeOf } from './flow'
import { flowOf, tasksOf, type Run } from './runs'
import { changedNote, mergedMemo } from './steps'
import { isWaiting, readTask, type StoredTask } from './task'

/**
 * An urgency that isn't listed here is shown as empty text.
 */
const urgencies: Record<string, string> = { l: '一般', m: '紧急', h: '特急' }

interface File {
  task: string
  name: string
  fileid: string
  title: string
}

interface Person {
  code: string
  name: string
  position_name: string
  kind: string
}

/** All steps of a record's way as clients show them. */
export function approvalRecords(db: Db, run: Run, tasks: StoredTask[] = tasksOf(db, run)) {
  const flow = flowOf(db, run)
  const named = tasks.map(readTask)
  const waiting = named.find(isWaiting)
  // When nothing waits, the set is empty and no step is offered for a return.
  const returnable = new Set(waiting && passedBy(named, waiting).map(({ id }) => id))
  // People without a row are missing from this map; below, their code stands in for the name.
  const people = new Map(
    db
      .all<Person>(
        `select code, name, position_name, kind from people
         where code in (select value from json_each(?))`,
        JSON.stringify([...new Set(tasks.map(({ person }) => person))]),
      )
      .map((person) => [person.code, person]),
  )
  // Only what the approver filed counts: others could name the task too.
  const files = db.all<File>(
    `select t.id || '' as task, stored_name as name, f.id as fileid, f.name as title
     from flow_tasks t join files f on f.model = ? and f.record_key = t.id || '' and f.maker = t.person
     where t.run = ? order by f.created`,
    String(run.id),
    run.id,
  )
  // The query gives task ids as text, so the lookup below has to turn the number into text as
  // well.
  const filesOf = new Map<string, File[]>()
  for (const file of files) addTo(filesOf, file.task, file)
  return tasks.map((task) => {
    // The flow may lack the node; then its name stays empty and the step doesn't count as a vote.
    const node = nodeOf(flow, task.node)
    const own = filesOf.get(String(task.id)) ?? []
    // A withdrawn task gets another state and loses its completion date, as its person completed
    // nothing.
    const isWithdrawn = task.state === '撤销'
    return {
      cgrade: task.grade,
      cnodeid: task.node,
      cnodename: task.origin ? '' : (node?.meta.desc ?? ''),
      copercode: task.person,
      copername: people.get(task.person)?.name ?? task.person,
      cposname: task.post ?? people.get(task.person)?.position_name ?? '',
      // They haven't decided: the record was taken from them.
      cstate: isWithdrawn ? withdrawnState : task.state,
      cmemo: task.kind === 'notice' ? task.note : task.memo,
      ccheckmemo: task.note,
      cactiontype: task.origin,
      bcheckjoin: task.kind === 'approval' && !task.panel && isVote(node?.meta.data ?? {}) ? '1' : '0',
      bdelegate: '0',
      bready: String(task.ready),
      /** It waits for somebody who has left. */
      bleft: String(Number(task.ready === 1 && people.get(task.person)?.kind === 'gone')),
      bpass: task.passed ? String(task.passed) : '',
      /** The record can be returned to this step now. */
      breturn: returnable.has(task.id) ? '1' : '0',
      cverytype: task.kind === 'notice' ? 'notice' : 'sp',
      cimgurl: '',
      csign: task.signature,
      curgtype: urgencies[task.urged] ?? '',
      curgmemo: task.urge_memo,
      burgent: String(run.urgent),
      cfiles: own.length
        ? JSON.stringify(own.map(({ name, fileid, title }) => ({ name, fileid, title })))
        : '',
      // One that has to wait again is still to come.
      ddate: task.state || task.passed ? task.arrived : '',
      dcompdate: isWithdrawn ? '' : task.done,
      cversion: String(run.id),
      cvoucherno: run.model,
    }
  })
}

/**
 * Derived from the rows above, so a field renamed there fails to compile here.
 */
type Step = Pick<ReturnType<typeof approvalRecords>[number], 'cstate' | 'copername' | 'cmemo'>

/**
 * These texts have no variable parts, so they are matched whole.
 */
const ownTexts = [mergedMemo, changedNote, ...ownOpinions]

/** What the server has written among people's opinions and notes, in pieces. */
export function stepSentences(steps: readonly Step[]): Sentence[] {
  // The varying parts are recovered from the step itself. A returned step has its person and memo
  // at hand. For a forwarded one the pattern reads the successor out of the memo: one that ends in
  // "已离职，由甲转审" gives 甲. Other steps, and forwards without this ending, add nothing. A change to
  // the memo's wording needs the same change in the pattern.
  const found = steps.flatMap(({ cstate, copername, cmemo }) => {
    if (cstate === '退回') return returnNote(copername, cmemo)
    const person = cstate === '转发' && /已离职，由(.+)转审$/.exec(cmemo)?.[1]
    return person ? leaverMemo(copername, person) : []
  })
  return [...ownTexts.map((text) => new Sentence(text, [])), ...found]
}
