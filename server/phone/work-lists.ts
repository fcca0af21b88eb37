/*
 * Serves the phone's work lists page by page, along with the number of things that wait for the
 * user. Each entry of `lists` holds the pieces of SQL for one list and becomes one operation.
 * `findItems` turns the filter into conditions and gives back a page and a total, the describer
 * adds what the records themselves tell, and `itemRow` brings each item into the app's shape. The
 * pieces go into the SQL as they stand, whereas what the client sends is only bound as a value.
 */
import type { Db, SqlValue } from '../core/database'
import { count, day } from '../core/fields'
import { countUnread, hasNews } from '../core/messages'
import { operation, record, reply, text as shortText, type User } from '../core/operation'
import { eachInPieces } from '../core/pace'
import { piecesOf, takeSaid, wordsOf } from '../core/said'
import { workFinder } from '../flows/find-work'
import { waitingMarks } from '../flows/waiting'
import { recordDescriber, runColumns, submittedRuns, taskColumns, tasks } from '../flows/work-items'
import type { Described, WorkItem } from '../flows/work-items'
import { behind, newestFirst, offsetOf, pageSize, placeColumn, type Order } from './places'

/**
 * The pieces have to agree on their aliases: `t` for tasks and `r` for runs. `findItems` reads
 * from `r` in each list, and `where` must also work on `counts` alone.
 */
interface WorkList extends Order {
  columns: string
  from: string
  /** The part of it that tells how many items there are. */
  counts: string
  /** The person's items: their code is bound. */
  where: string
  /** How many of them wait for the person. */
  waiting?: (waiting: Waiting) => number
}

/**
 * The first case that fits decides the `mark`: a task that is not ready has none, an urged one
 * shows 加急 even while it is held, and a held one shows 挂起 even if its run is urgent.
 */
const taskList = {
  columns: `${taskColumns}, t.kind, t.state as told,
    case when t.ready = 0 then '' when t.urged <> '' then '加急' when t.held then '挂起' when r.urgent then '加急' else '' end as mark`,
  from: tasks,
  counts: 'flow_tasks t',
  key: 't.id',
}
/**
 * Used by the lists and by `waitingFor`, so that a number and its list go by the same kinds. It
 * needs the alias `t`.
 */
const decided = "t.kind in ('approval', 'work')"

const lists: Record<string, WorkList> = {
  sysrun_mywork: {
    ...taskList,
    where: `t.person = ? and ${decided} and t.ready = 1 and t.arrived <> ''`,
    date: 't.arrived',
    waiting: (waiting) => waiting.tasks,
  },
  sysrun_mynotice: {
    ...taskList,
    where: "t.person = ? and t.kind = 'notice' and t.arrived > ''",
    date: 't.arrived',
    waiting: (waiting) => waiting.notices,
  },
  sysrun_myapproved: {
    ...taskList,
    where: `t.person = ? and ${decided} and t.done <> '' and t.state <> '撤销'`,
    date: 't.done',
  },
  sysrun_myapply: {
    columns: runColumns,
    from: submittedRuns,
    counts: 'flow_runs r',
    // A record that was submitted again is one item.
    where: `r.submitter = ? and not exists (select 1 from flow_runs later
      where later.model = r.model and later.record_key = r.record_key and later.id > r.id)`,
    date: 'r.submitted',
    key: 'r.id',
  },
}

interface Waiting {
  tasks: number
  notices: number
}

/**
 * The condition for tasks has to stay the same as that of `sysrun_mywork`, or the number would
 * differ from the list. For notices only the unread ones count, though their list shows the others
 * too. `?1` lets both counts share one bound value.
 */
function waitingFor(db: Db, person: string): Waiting {
  const found = db.one<Waiting>(
    `select
       (select count(*) from flow_tasks t where person = ?1 and ready = 1 and arrived <> '' and ${decided}) as tasks,
       (select count(*) from flow_tasks where person = ?1 and state = '未读' and arrived <> '' and kind = 'notice')
         as notices`,
    person,
  )
  return found ?? { tasks: 0, notices: 0 }
}

export const workListOperations = [
  ...Object.entries(lists).map(([name, list]) =>
    operation(
      name,
      {
        fields: { pagenum: count, filter: record, after: shortText },
        right: 'user',
        plain: true,
        userinfo: true,
      },
      async ({ pagenum, filter, after }, { db, user }) => {
        // Zero as soon as `after` names a row, since the condition then does the passing over.
        const start = offsetOf(pagenum, after)
        const { items, total } = await findItems(db, user, list, { filter, after, start })
        const describe = await recordDescriber({ db, user }, items)
        const rows = items.map((item) => itemRow(db, user, item, describe(item)))
        const said = takeSaid(rows)
        // With `after`, the total covers only what lies behind that row. If 25 items are left,
        // `pagecount` is 2, this page included. A list without `waiting` reports 0.
        return reply({
          said,
          result: rows,
          result1: {
            pagecount: Math.ceil(total / pageSize),
            notecount: list.waiting?.(waitingFor(db, user.code)) ?? 0,
          },
        })
      },
    ),
  ),
  operation('sysrun_myremind', { right: 'user', plain: true, userinfo: true }, (_, { db, user }) => {
    const { tasks: open, notices } = waitingFor(db, user.code)
    return {
      notecount: open + notices,
      unread: countUnread(db, user.code),
      waiting: waitingMarks(db, user.code),
    }
  }),
]

/**
 * Empty entries stay, as `range` goes by position: with ['', '2024-05-31'] only the end is set.
 * `words` drops them, so a list of empty texts filters nothing.
 */
const texts = (value: unknown): string[] => (Array.isArray(value) ? value.map(String) : [])
const words = (value: unknown): string[] => texts(value).filter(Boolean)
const text = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

/** A page of the items that the filter lets through, and how many those are. */
async function findItems(
  db: Db,
  user: User,
  { columns, from, counts, where, ...order }: WorkList,
  { filter, after, start }: { filter: Record<string, unknown>; after: string; start: number },
): Promise<{ items: WorkItem[]; total: number }> {
  const { date } = order
  const later = behind(order, after)
  const conditions = [where, later.condition]
  // Values are bound by position, so they must be added in the order of their conditions: the
  // person first, then the place, then the dates.
  const values: SqlValue[] = [user.code, ...later.values]
  const add = (condition: string, value: string) => {
    if (!value) return
    conditions.push(condition)
    values.push(value)
  }
  const [first = '', last = ''] = texts(filter.range)
  add(`${date} >= ?`, day(first, 'range'))
  // Takes in the whole last day by comparing texts: '2024-05-31 23:59:59' comes before '2024-05-31
  // 24', and '2024-06-01 00:00:00' after it.
  add(`${date} < ? || ' 24'`, day(last, 'range'))
  const found = `from ${from} where ${conditions.join(' and ')}`
  const select = (part: string, ...more: SqlValue[]) => {
    return db.all<WorkItem>(
      `select ${columns}, r.submitter, r.title as ctitle, ${date} as date, ${placeColumn(order)} ${found} ${newestFirst(order)} ${part}`,
      ...values,
      ...more,
    )
  }

  const [readStates, states] = [words(filter.readstate), words(filter.verytype)]
  const [submitter, title, summary] = [filter.commitcode, filter.title, filter.des].map(text)
  // With nothing but dates and a place to go by, the database can count and cut the page itself.
  // The other filters need texts that are put together here, so for them all rows are read first.
  if (!readStates.length && !states.length && !submitter && !title && !summary) {
    // Every run has its submitter, every task its run: only filters ask for more than the first table.
    const counted =
      values.length > 1 + later.values.length ? found : `from ${counts} where ${conditions.join(' and ')}`
    const total = db.value<number>(`select count(*) ${counted}`, ...values) ?? 0
    return { items: select('limit ? offset ?', pageSize, start), total }
  }
  const finder = (sought = '') => workFinder(db, sought)
  // What only the records themselves tell, and texts as their readers see them.
  const items: WorkItem[] = []
  const [isSubmitter, isTitle, isSummary] = [finder(submitter), finder(title), finder(summary)]
  const all = select('')
  const describe = await recordDescriber({ db, user }, all)
  // The cheaper tests come first, and `describe` is called only if a state or a summary is asked
  // for. The finders for submitter and title run on every item, so they rely on an empty search
  // letting everything through.
  await eachInPieces(all, (item) => {
    if (readStates.length && !readStates.includes(isRead(db, user, item) ? '已读' : '未读')) return
    if (!isSubmitter([`${item.submitter} ${item.ccommit}`])) return
    if (!isTitle([wordsOf(item.ctitle ?? '', item.said ?? '')])) return
    if (states.length && !states.includes(describe(item).state)) return
    if (!summary || isSummary([describe(item).summary])) items.push(item)
  })
  // The page can be cut only now, when it is known what passed: a `start` of 20 gives the items 21
  // to 40.
  return { items: items.slice(start, start + pageSize), total: items.length }
}

/** A notice says so itself; a task is as new as the message about it. */
const isRead = (db: Db, { code }: User, { kind, told, cvoucherid }: WorkItem): boolean =>
  kind === 'notice' ? told !== '未读' : !hasNews(db, code, cvoucherid)

/**
 * `cstate` shows the mark if there is one, whereas the `verytype` filter goes by the record's own
 * state. Both dates are the one that the list is ordered by, so their meaning depends on the list:
 * arrival, decision or submission.
 */
function itemRow(db: Db, user: User, item: WorkItem, record: Described) {
  const {
    ctitle = '',
    said = '',
    date,
    place,
    cformid,
    cvoucherid,
    cvoucherno,
    cnodeid = '',
    cversion,
    kind,
    mark,
  } = item
  return {
    ctitle,
    place,
    cdescription: String(record.summary),
    said: piecesOf(wordsOf(ctitle, said), record.summary),
    cstate: mark || record.state,
    ddate: date,
    dcompdate: date,
    bread: isRead(db, user, item) ? '1' : '0',
    cformid,
    cvoucherid,
    cvoucherno,
    cnodeid,
    cversion,
    cverytype: kind === 'work' ? 'work' : 'sp',
    // Forwarded records come as messages.
    ctype: '',
  }
}
