import { companyOf } from '../company/company'
import type { Db } from '../core/database'
import { timeOf } from '../core/dates'
import { count, day } from '../core/fields'
import { commaList, flag, operation, refuse, reply, required, text, type Field } from '../core/operation'
import { takeBack } from './decisions'
import type { Task } from './engine'
import { withOutside } from './outside'
import { describeRecord, taskColumns, tasks, type WorkItem } from './work-items'

/** What the inbox calls the kinds of tasks. */
const kinds = new Map<string, Task['kind']>([
  ['sp', 'approval'],
  ['hb', 'work'],
  ['tz', 'notice'],
])

const taskKind: Field<Task['kind']> = (value) => kinds.get(value) ?? refuse('参数 verytype 无效')

/** What a record is about, as markup. */
const summaryOf = (db: Db, item: WorkItem): string =>
  (describeRecord(db, item)?.summary ?? '').replaceAll('&', '&amp;').replaceAll('<', '&lt;')

const mostTasks = 1000

export const inboxOperations = [
  operation(
    'sysrun_getmywork',
    { fields: { verytype: taskKind, all: flag }, right: 'user' },
    ({ verytype, all }, { db, user }) => {
      const isOpen = verytype === 'notice' ? "t.state = '未读'" : 't.ready = 1'
      const found = db.all<WorkItem>(
        `select ${taskColumns}, r.title as ctitle, t.held || '' as bhold, t.urged as curgtype, r.urgent || '' as burgent,
           t.id || '' as bs_flowdetail_autoid
         from ${tasks} where t.person = ? and t.kind = ? and t.arrived <> '' and (${isOpen} or ?)
         order by r.submitted desc, t.id desc limit ${mostTasks}`,
        user.code,
        verytype,
        Number(all),
      )
      const children = found.map((item) => ({ ...item, cdescription: summaryOf(db, item) }))
      const { models } = companyOf(db)
      const groups = [...new Set(children.map(({ cvoucherno }) => cvoucherno))]
      const main = groups.map((cvoucherno) => ({
        cvoucherno,
        ctitle: models.get(cvoucherno)?.title ?? cvoucherno,
      }))
      return { main, children }
    },
  ),

  ...(['sysrun_jwspdata', 'sysrun_tzdata'] as const).map((name) =>
    operation(
      name,
      {
        fields: { bdate: day, edate: day, memo: text, page: count, pagesize: count },
        right: 'user',
      },
      ({ bdate, edate, memo, page, pagesize }, { db, user }) => {
        const size = Math.min(pagesize || 50, 200)
        const isDone = name === 'sysrun_tzdata' ? "t.kind = 'notice'" : "t.kind in ('approval', 'work')"
        const from = `from ${tasks} where t.person = ? and ${isDone} and t.done <> '' and t.state <> '撤销'
          and t.done >= ? and t.done < ? || ' 24' and instr(lower(r.title || p.name || t.memo), lower(?)) > 0`
        const values = [user.code, bdate, edate || '9999', memo]
        const found = db.all<WorkItem>(
          `select ${taskColumns}, r.title, t.id || '' as version ${from} order by t.done desc, t.id desc limit ? offset ?`,
          ...values,
          size,
          Math.max((page || 1) - 1, 0) * size,
        )
        const { all = 0 } = db.one<{ all: number }>(`select count(*) as "all" ${from}`, ...values) ?? {}
        return reply({
          result: found.map((item) => ({ ...item, des: summaryOf(db, item) })),
          result1: { pagecount: Math.ceil(all / size) },
        })
      },
    ),
  ),

  operation(
    'sysrun_approveread',
    { fields: { keys: commaList }, right: 'user' },
    ({ keys }, { db, user, now }) => {
      db.run(
        `update flow_tasks set state = '已读', done = ?
         where person = ? and kind = 'notice' and state = '未读' and id in (select value from json_each(?))`,
        timeOf(now),
        user.code,
        JSON.stringify(keys.map(Number)),
      )
    },
  ),

  operation('sysrun_flowgetback', { fields: { ver: required }, right: 'user' }, ({ ver }, context) =>
    withOutside(context, (actor) => takeBack(context.db, ver, actor)),
  ),

  // Cards exist on messaging platforms alone; the message that led here is read.
  operation('setmsgcardread', { fields: { keyid: required }, right: 'user' }, ({ keyid }, { db, user }) => {
    db.run(
      'update web_messages set read = 1, shown = 1 where person = ? and id = ?',
      user.code,
      Number(keyid) || 0,
    )
  }),
]
