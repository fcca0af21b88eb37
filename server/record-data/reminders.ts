import dayjs from 'dayjs'
import type { Db } from '../core/database'
import { sendMessage } from '../core/messages'
import { checkQuota, type Quota } from '../core/quota'
import { operation, record, refuse, remark, requiredRemark } from '../core/operation'

interface Reminder {
  id: number
  address: string
  kind: string
  repeats: number
  time: string | null
  title: string
  weekdays: string
  monthdays: string
}

/** All of them are looked through each time that their person's pages ask for news. */
export const quota: Quota = {
  title: '您的订阅',
  column: 'title',
  most: 200,
  megabytes: 1,
  advice: '请先取消不用的订阅',
}

const numbers = (value: unknown, most: number) =>
  JSON.stringify(
    (Array.isArray(value) ? value : [])
      .map(Number)
      .filter((day) => Number.isInteger(day) && day >= 1 && day <= most),
  )

/** Gives people the reminders of today whose time has come. */
export function remind(db: Db, person: string, now: Date): void {
  const today = dayjs(now)
  const day = today.format('YYYY-MM-DD')
  const due = db.all<Reminder>(
    'select * from reminders where person = ? and last_day < ? and substr(time, 12) <= ?',
    person,
    day,
    today.format('HH:mm:ss'),
  )
  const isToday = ({ kind, weekdays, monthdays }: Reminder) =>
    kind === 'd' ||
    (JSON.parse(kind === 'w' ? weekdays : monthdays) as number[]).includes(
      kind === 'w' ? today.day() || 7 : today.date(),
    )
  for (const reminder of due.filter(isToday)) {
    const { id, repeats, title: body, address } = reminder
    if (repeats) db.run('update reminders set last_day = ? where id = ?', day, id)
    else db.run('delete from reminders where id = ?', id)
    sendMessage(db, now, { person, title: '订阅提醒', body, address: `#${address}` })
  }
}

export const reminderOperations = [
  operation(
    'sysrun_getschedule',
    { fields: { curl: requiredRemark }, right: 'user' },
    ({ curl }, { db, user }) => {
      const found =
        db.one<Reminder>('select * from reminders where person = ? and address = ?', user.code, curl) ??
        refuse('还没有订阅')
      return {
        scheduletype: found.kind,
        brepeat: Boolean(found.repeats),
        dtime: found.time,
        ctitle: found.title,
        weekdays: JSON.parse(found.weekdays) as number[],
        monthdays: JSON.parse(found.monthdays) as number[],
        id: String(found.id),
        curl,
      }
    },
  ),
  operation(
    'sysrun_saveschedule',
    { fields: { data: record }, right: 'user', changes: 'again' },
    ({ data }, { db, user, now }) => {
      const { scheduletype, dtime, curl, ctitle, brepeat } = data
      if (typeof curl !== 'string' || !/^\/(?!\/)/.test(curl)) return refuse('订阅的页面无效')
      if (!['d', 'w', 'm'].includes(String(scheduletype))) refuse('订阅类型无效')
      checkQuota(db, quota, String(ctitle ?? ''), {
        text: 'reminders where person = ? and address <> ?',
        values: [user.code, curl],
      })
      const time = dtime ? dayjs(String(dtime)) : undefined
      if (time && !time.isValid()) refuse('提醒时间无效')
      const timeOfDay = time?.format('HH:mm:ss')
      // Whoever subscribes in the afternoon to be reminded in the morning means tomorrow.
      const isOver = Boolean(timeOfDay && timeOfDay <= dayjs(now).format('HH:mm:ss'))
      const saved = db.one<{ id: number }>(
        `insert into reminders (person, address, kind, repeats, time, title, weekdays, monthdays, last_day)
         values (?, ?, ?, ?, ?, ?, ?, ?, ?)
         on conflict (person, address) do update set kind = excluded.kind, repeats = excluded.repeats,
           time = excluded.time, title = excluded.title, weekdays = excluded.weekdays,
           monthdays = excluded.monthdays, last_day = excluded.last_day
         returning id`,
        user.code,
        remark(curl, 'curl'),
        String(scheduletype),
        Number(brepeat !== false && brepeat !== 0 && brepeat !== '0'),
        time?.format('YYYY-MM-DD HH:mm:ss') ?? null,
        remark(String(ctitle ?? ''), 'ctitle'),
        numbers(data.weekdays, 7),
        numbers(data.monthdays, 31),
        isOver ? dayjs(now).format('YYYY-MM-DD') : '',
      )
      return String(saved?.id)
    },
  ),
]
