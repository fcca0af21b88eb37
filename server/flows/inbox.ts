/*
 * Serves the inbox: the tasks that wait for a user, those they have done, and the marks and
 * withdrawals they make there. Waiting tasks are all read, searched in memory and cut so that each
 * list gets its share. Done tasks are paged by the database, or walked through in batches when
 * there is a search. Both ways describe the records of the rows before answering, because the
 * summaries are not columns of the tasks. The operations that write are marked with `changes`.
 */
import { isOn } from '../../common/design'
import { asMarkup, say } from '../../common/sentence'
import {
  workPages,
  type DoneItem,
  type ListedTask,
  type Urgency,
  type WorkTotals,
} from '../../common/wire/inbox'
import { companyOf } from '../company/company'
import { timeOf } from '../core/dates'
import { count, day } from '../core/fields'
import { setRead } from '../core/messages'
import { commaList, flag, operation, refuse, reply, required, text, type Field } from '../core/operation'
import { eachInPieces, mapInPieces } from '../core/pace'
import { piecesOf, takeSaid, wordsOf } from '../core/said'
import { takeBack } from './decisions'
import { opinionOf } from './engine'
import { findRows, rowsAtOnce, workFinder } from './find-work'
import { withOutside } from './outside'
import { titleOf } from './runs'
import { stepSettings } from './step-settings'
import type { Task } from './task'
import { recordDescriber, taskColumns, tasks, type Described, type WorkItem } from './work-items'

/** What the inbox calls the kinds of tasks. */
const kindsByCode = new Map<string, Task['kind']>([
  ['sp', 'approval'],
  ['hb', 'work'],
  ['tz', 'notice'],
])

/**
 * Operations get the stored kind, not the client's code: "tz" arrives as "notice". Unknown codes
 * are refused.
 */
const taskKind: Field<Task['kind']> = (value) => kindsByCode.get(value) ?? refuse('参数 verytype 无效')

/** What a record is about, as markup, with the pieces of its name and of this. */
function summaryOf(item: WorkItem, title: string, { summary }: Described): { summary: string; said: string } {
  // The markup is for display only; the pieces are taken from the summary before its conversion.
  return {
    summary: asMarkup(String(summary)),
    said: piecesOf(wordsOf(title, item.said ?? ''), summary),
  }
}

/** What clients get that don't say how many they want. */
const pageOfTasks = 1000

/**
 * `flow` serves to look up step settings and is removed before the rows are sent.
 */
interface Waiting extends WorkItem, ListedTask, Urgency {
  ctitle: string
  bs_flowdetail_autoid: string
  flow: string
}

/** The places of a task in the inbox: the groups of its normal page are lists of their own. */
const listsOf = (item: Waiting): string[] => [
  ...(workPages.normal(item) ? [`group ${item.cvoucherno}`] : []),
  ...(workPages.urgent(item) ? ['urgent'] : []),
  ...(workPages.held(item) ? ['held'] : []),
]

/** The first of each list: a long one never keeps another from being shown. */
function firstOfEach(items: Waiting[], most: number): { chosen: Set<Waiting>; totals: WorkTotals } {
  // Ranks each task by its best place in the lists it belongs to, then takes the lowest ranks. Say
  // A, B and C are in one group and D is urgent, in this order: their ranks are 1, 2, 3 and 1, so
  // with `most` 2 A and D are chosen, not A and B. Places follow the order of `items`, so these
  // must come newest first.
  const counts = new Map<string, number>()
  const ranks = items.map((item) => {
    const places = listsOf(item).map((list) => {
      const place = (counts.get(list) ?? 0) + 1
      counts.set(list, place)
      return place
    })
    // A task in none of the lists gets Infinity, the minimum of nothing, and so comes last.
    return { item, rank: Math.min(...places) }
  })
  const chosen = ranks.sort((a, b) => a.rank - b.rank).slice(0, most)
  // Six characters are the length of "group ". The totals cover all items, including those that
  // weren't chosen.
  const groups = [...counts].flatMap(([list, count]) =>
    list.startsWith('group ') ? [[list.slice(6), count] as const] : [],
  )
  return {
    chosen: new Set(chosen.map(({ item }) => item)),
    totals: {
      groups: Object.fromEntries(groups),
      urgent: counts.get('urgent') ?? 0,
      held: counts.get('held') ?? 0,
    },
  }
}

/** What a search looks through of a task that is done. */
interface DoneTask extends WorkItem {
  /**
   * Selected as text, so it is turned back into a number for comparing and collecting.
   */
  id: string
  done: string
  memo: string
  title: string
  said: string
}

export const inboxOperations = [
  operation(
    'sysrun_getmywork',
    {
      // `memo` is what the user looks for; `keys` are tasks that come too if they still wait.
      fields: { verytype: taskKind, all: flag, memo: text, pagesize: count, keys: commaList },
      right: 'user',
    },
    async ({ verytype, all, memo, pagesize, keys }, { db, user }) => {
      // A notice waits until it is read, other tasks while they are ready. With `all` this
      // condition is dropped, and tasks that have arrived are enough.
      const isOpen = verytype === 'notice' ? "t.done = '' and t.state = '未读'" : 't.ready = 1'
      const waiting = db.all<Waiting>(
        `select ${taskColumns}, r.title as ctitle, t.held || '' as bhold, t.urged as curgtype, r.urgent || '' as burgent,
           t.id || '' as bs_flowdetail_autoid,
           r.changes || '' as changes, r.flow || '' as flow
         from ${tasks} where t.person = ? and t.kind = ? and t.arrived <> '' ${all ? '' : `and ${isOpen}`}
         order by r.submitted desc, t.id desc`,
        user.code,
        verytype,
      )
      const found: Waiting[] = []
      const isFound = workFinder(db, memo)
      const describe = await recordDescriber({ db, user }, waiting)
      // The texts are built only when there is something to look for, which spares describing each
      // record twice without need.
      await eachInPieces(waiting, (item) => {
        const texts = () => [wordsOf(item.ctitle, item.said ?? ''), describe(item).summary]
        if (!memo || isFound(texts())) found.push(item)
      })
      // A page size of 0 means the default.
      const { chosen, totals } = firstOfEach(found, pagesize || pageOfTasks)
      const kept = new Set(keys)
      // Filters all waiting tasks, not the found ones, so that ticked tasks come even if the
      // search misses them. It also restores the order of the query, which the ranking has
      // changed.
      const sent = waiting.filter((item) => chosen.has(item) || kept.has(item.bs_flowdetail_autoid))
      // Only the open record takes a signature.
      const signed = stepSettings(
        db,
        'bsign',
        sent.map(({ flow }) => flow),
      )
      const children = await mapInPieces(sent, ({ flow, ...item }) => {
        const { summary, said } = summaryOf(item, item.ctitle, describe(item))
        // Settings are keyed by flow and node together, since a node's id alone needn't be unique
        // among flows.
        const bsign = isOn(signed.get(`${flow} ${item.cnodeid}`)) ? '1' : '0'
        return { ...item, cdescription: summary, bsign, said }
      })
      const said = takeSaid(children)
      const { models } = companyOf(db)
      // The first one opens by itself: it shows what was looked for.
      const groups = [...new Set([...chosen, ...children].map(({ cvoucherno }) => cvoucherno))]
      // Groups of chosen tasks come before those that only ticked tasks bring in. A model without
      // a title shows its code.
      const main = groups.map((cvoucherno) => ({
        cvoucherno,
        ctitle: models.get(cvoucherno)?.title ?? cvoucherno,
      }))
      return reply({ result: { main, children }, result1: totals, said })
    },
  ),

  ...(['sysrun_jwspdata', 'sysrun_tzdata'] as const).map((name) =>
    operation(
      name,
      {
        fields: { bdate: day, edate: day, memo: text, page: count, pagesize: count },
        right: 'user',
      },
      async ({ bdate, edate, memo, page, pagesize }, { db, user }) => {
        // Without a size there are 50 rows, and a request for 500 gets 200.
        const size = Math.min(pagesize || 50, 200)
        const isDone = name === 'sysrun_tzdata' ? "t.kind = 'notice'" : "t.kind in ('approval', 'work')"
        // The end day is included: " 24" after "2026-03-05" sorts behind "2026-03-05 23:59:59" but
        // before the next day. An empty start lets all dates through, and "9999" stands for an
        // empty end.
        const where = `where t.person = ? and ${isDone} and t.done > '' and t.state <> '撤销'
          and t.done >= ? and t.done < ? || ' 24'`
        // The order has to match the placeholders in `where`.
        const values = [user.code, bdate, edate || '9999']
        const newestFirst = 'order by t.done desc, t.id desc'
        // Page 3 of 50 rows starts at 100; pages 0 and 1 both start at 0.
        const start = Math.max((page || 1) - 1, 0) * size

        const ids: number[] = []
        let all = 0
        if (memo) {
          let describe: Awaited<ReturnType<typeof recordDescriber>>
          // Each batch continues behind the date and id of the last row instead of using an
          // offset. The id separates tasks done at the same moment, so the comparison must name
          // the same columns as `newestFirst`.
          const rowsBehind = async (last?: DoneTask) => {
            const rows = db.all<DoneTask>(
              `select ${taskColumns}, t.id || '' as id, t.done, t.memo, r.title from ${tasks} ${where}
                 ${last ? 'and (t.done, t.id) < (?, ?)' : ''} ${newestFirst} limit ${rowsAtOnce}`,
              ...[...values, ...(last ? [last.done, Number(last.id)] : [])],
            )
            // Set before the batch is handed on, because `textsOf` describes the rows of this
            // batch with it.
            describe = await recordDescriber({ db, user }, rows)
            return rows
          }
          const textsOf = (task: DoneTask) => [
            titleOf(task),
            task.ccommit ?? '',
            say`${opinionOf(task.memo)}`,
            describe(task).summary,
          ]
          for await (const { id } of findRows(db, memo, rowsBehind, textsOf)) {
            // The walk goes on after the page is full, since the page count needs the number of
            // all matches. For page 2 of 50 rows, matches 50 to 99, counted from 0, are kept.
            if (all >= start && ids.length < size) ids.push(Number(id))
            all++
          }
        } else {
          const from = `from flow_tasks t ${where}`
          const shown = `select t.id ${from} ${newestFirst} limit ? offset ?`
          // Size and start come last, as their placeholders follow those of the condition.
          ids.push(...db.list<number>(shown, ...values, size, start))
          all = db.value<number>(`select count(*) as "all" ${from}`, ...values) ?? 0
        }
        // Both ways end in a list of ids. Selecting by it doesn't keep its order, so the rows are
        // sorted again.
        const found = db.all<WorkItem & Omit<DoneItem, 'des' | 'cstate'>>(
          `select ${taskColumns}, r.title, t.id || '' as version, t.state as decided from ${tasks}
           where t.id in (select value from json_each(?)) ${newestFirst}`,
          JSON.stringify(ids),
        )
        const describe = await recordDescriber({ db, user }, found)
        const result = found.map((item) => {
          const record = describe(item)
          const { summary, said } = summaryOf(item, item.title, record)
          return { ...item, des: summary, cstate: record.state, said }
        })
        const said = takeSaid(result)
        // 120 matches at 50 a page make 3 pages; no matches make 0.
        return reply({ result, result1: { pagecount: Math.ceil(all / size) }, said })
      },
    ),
  ),

  operation(
    'sysrun_approveread',
    { fields: { keys: commaList }, right: 'user', changes: 'again' },
    ({ keys }, { db, user, now }) => {
      // Only the user's own unread notices change, so a repeated call keeps the first reading
      // time. A key that isn't a number becomes null in the JSON and matches nothing.
      db.run(
        `update flow_tasks set state = '已读', done = ?
         where person = ? and kind = 'notice' and state = '未读' and id in (select value from json_each(?))`,
        timeOf(now),
        user.code,
        JSON.stringify(keys.map(Number)),
      )
    },
  ),

  operation(
    'sysrun_flowgetback',
    { fields: { ver: required }, right: 'user', changes: 'again' },
    ({ ver }, context) => withOutside(context, (actor) => takeBack(context.db, ver, actor)),
  ),

  // Cards exist on messaging platforms alone; the message that led here is read.
  operation(
    'setmsgcardread',
    { fields: { keyid: required }, right: 'user', changes: 'again' },
    ({ keyid }, { db, user }) => setRead(db, user.code, keyid),
  ),
]
