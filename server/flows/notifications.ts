import { say, typed, type Part, type Words } from '../../common/sentence'
import type { Db } from '../core/database'
import { sendMessage } from '../core/messages'
import { personName } from '../core/person-name'
import { isOn } from '../../common/design'
import { once } from '../../common/read-once'
import { nodeOf, type Flow } from './flow'
import { opinionOf, returnNote } from './engine'
import type { Outside } from './outside'
import { titleOf, type Result, type Run } from './runs'
import { changedNote } from './steps'
import type { Task } from './task'

interface FlowEvent {
  run: Run
  flow: Flow
  result: Result
  /** What has come to people. */
  newTasks: Task[]
  now: Date
  /** Who caused it. */
  person: string
  /** Whose word, or refusal, has ended it. */
  said: Task | undefined
  /** Who wanted that word. */
  askers: string[]
  /** Who has sent the record back so far. */
  returns: Task[]
  outside: Outside | undefined
}

const endings: Partial<Record<Result, (title: Words, by: Part) => Words>> = {
  passed: (title) => say`${title} 审批通过`,
  rejected: (title) => say`${title} 被驳回`,
  returned: (title) => say`${title} 被退回`,
  withdrawn: (title, by) => say`${title}的提交已由${by}撤销`,
}

/** Tells approvers what waits for them, and the submitter how it ended. Nobody writes to people who have left. */
export function sendNotifications(db: Db, event: FlowEvent): void {
  const { run, result, newTasks, now, person, said, askers, returns } = event
  const submitter = typed(personName(db, run.submitter))
  const contacts = once(() =>
    contactsOf(
      db,
      newTasks.map((task) => task.person),
    ),
  )
  const title = titleOf(run)
  const ownNotes = new Map<string, Part>([[changedNote, changedNote]])
  for (const { person, memo } of returns) {
    const note = returnNote(personName(db, person), memo)
    ownNotes.set(String(note), note)
  }
  const left = leavers(db)
  // Whoever brought the record before them can hand it over.
  const stranded = newTasks.filter((task) => task.kind !== 'notice' && left.has(task.person))
  if (stranded.length) {
    const names = [...new Set(stranded.map((task) => personName(db, task.person)))].map(typed)
    const body = say`${title}等待${names}审批，但此人已离职，请在单据的审批进度中转审给其他人`
    sendMessage(db, now, { person, title: '待办审批', body, address: addressOf(run) })
  }
  /** Whoever asks somebody to sign may have written nothing to them. */
  const noteOf = ({ note }: Task): Part =>
    ownNotes.get(note) ??
    (db.has('select 1 from people where name = ?', note) ? say`由${typed(note)}指定` : typed(note))
  for (const task of newTasks) {
    if (left.has(task.person)) continue
    const news =
      task.kind === 'notice'
        ? say`${submitter}提交了${title}，请查看`
        : say`${submitter}提交了${title}，等待你审批`
    // They have asked a colleague first, and read what that one says.
    const answer =
      said?.memo && said.asker === task.person && task.kind !== 'notice'
        ? say`${typed(personName(db, said.person))}：${opinionOf(said.memo)}`
        : ''
    const note = answer || (task.note && noteOf(task))
    const body = note ? say`${news}。${note}` : news
    sendMessage(db, now, {
      person: task.person,
      title: task.kind === 'notice' ? '知会事项' : run.urgent || task.urged ? '加急审批' : '待办审批',
      body,
      address: addressOf(run, task),
    })
    remind(event, task, String(body), (code) => contacts().get(code))
  }
  const ending = endings[result]?.(title, typed(personName(db, person)))
  if (!ending) return
  const isExplained = said?.memo && result !== 'passed'
  const news = {
    title: '审批结果',
    body: isExplained
      ? say`${ending}。${typed(personName(db, said.person))}：${opinionOf(said.memo)}`
      : ending,
    address: addressOf(run),
  }
  for (const asker of askers)
    if (!left.has(asker) && asker !== person && asker !== run.submitter)
      sendMessage(db, now, { person: asker, ...news })
  if (run.submitter === person) return
  if (left.has(run.submitter)) {
    const body = say`${ending}，但提交人${submitter}已离职，请通知其他人处理`
    if (result !== 'passed')
      sendMessage(db, now, { person, title: '审批结果', body, address: addressOf(run) })
    return
  }
  sendMessage(db, now, { person: run.submitter, ...news })
}

/** Tells whoever has submitted a record what somebody else does with it. */
export function tellSubmitter(
  db: Db,
  run: Run,
  { person, now }: Pick<FlowEvent, 'person' | 'now'>,
  news: (title: Words, by: Part) => Words,
): void {
  if (run.submitter === person || leavers(db).has(run.submitter)) return
  const body = news(titleOf(run), typed(personName(db, person)))
  const isNews = !db.has(
    'select 1 from web_messages where person = ? and read = 0 and body = ?',
    run.submitter,
    String(body),
  )
  if (isNews)
    sendMessage(db, now, { person: run.submitter, title: '审批进度', body, address: addressOf(run) })
}

const leavers = (db: Db): ReadonlySet<string> =>
  new Set(db.list("select code from people where kind = 'gone'"))

/** Sends the message by the other ways, too, that the node asks for. */
function remind(
  { flow, outside }: FlowEvent,
  { node, person }: Task,
  text: string,
  contactOf: (person: string) => Contact | undefined,
): void {
  const { bwx, bemail, bmobile } = nodeOf(flow, node)?.meta.data ?? {}
  if (isOn(bwx)) outside?.remind('app', person, text)
  const email = isOn(bemail) && contactOf(person)?.email
  const mobile = isOn(bmobile) && contactOf(person)?.mobile
  if (email) outside?.remind('mail', email, text)
  if (mobile) outside?.remind('sms', mobile, text)
}

interface Contact {
  code: string
  mobile: string
  email: string
}

function contactsOf(db: Db, people: string[]): ReadonlyMap<string, Contact> {
  const found = db.all<Contact>(
    'select code, mobile, email from people where code in (select value from json_each(?))',
    JSON.stringify(people),
  )
  return new Map(found.map((contact) => [contact.code, contact]))
}

/** What tasks are called where clients ask for them. */
export const taskTypes: Record<Task['kind'], string> = { notice: '0', approval: '1', work: '2', auto: '' }

/** The record in its form, with the task that the person has on it. */
export function addressOf(run: Run, task?: Task): string {
  const values = {
    formid: run.form,
    key: run.record_key,
    ...(task && { type: taskTypes[task.kind], node: task.node, detailid: String(task.id) }),
  }
  return `#/show?${new URLSearchParams(values).toString()}`
}
