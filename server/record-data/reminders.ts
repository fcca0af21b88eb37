/*
 * Stores the reminders that people set for a page and turns those that have come due into
 * messages. The column last_day joins the two halves: saving sets it to the last day that needs no
 * reminder, and remind looks at the days after it and then moves it on, so that no day counts
 * twice. Days are compared as text, in SQL and in hasDay, so dayOf must keep a form that sorts by
 * date. No timer runs here: a reminder waits until remind is called for its person.
 */
import dayjs from 'dayjs'
import { say } from '../../common/sentence'
import type { ScheduleInfo } from '../../common/wire/schedule'
import type { Db } from '../core/database'
import { dayOf } from '../core/dates'
import { sendMessage } from '../core/messages'
import { checkQuota, type Quota } from '../core/quota'
import { operation, record, refuse, remark, requiredRemark } from '../core/operation'
import { storeRow } from '../core/rows'

interface Reminder {
  id: number
  address: string
  kind: ScheduleInfo['scheduletype']
  /**
   * 0 for a reminder that is deleted once it has been sent.
   */
  repeats: number
  /**
   * The full date and time, or null. Only the time of day decides when the reminder comes.
   */
  time: string | null
  title: string
  /**
   * A JSON list with 1 for Monday to 7 for Sunday. The days of the month below are a list from 1
   * to 31.
   */
  weekdays: string
  monthdays: string
}

/** All of them are looked through each time that their person's pages ask for news. */
export const quota: Quota = {
  title: say`您的订阅`,
  column: 'title',
  most: 200,
  megabytes: 1,
  advice: say`请先取消不用的订阅`,
}

/**
 * Drops what does not fit instead of refusing it: numbers(['1', 1, 9], 7) gives [1], and anything
 * but a list gives an empty one.
 */
const numbers = (value: unknown, most: number) =>
  [...new Set(Array.isArray(value) ? value.map(Number) : [])].filter(
    (day) => Number.isInteger(day) && day >= 1 && day <= most,
  )

/** Gives people the reminders whose time has come since their pages last asked: one for all days that they were away. */
export function remind(db: Db, person: string, now: Date): void {
  const today = dayjs(now)
  const yesterday = dayOf(today.subtract(1, 'day').toDate())
  // The time of day begins at character 12. Once it has come, until is today, and before that
  // yesterday. No time becomes an empty text, which sorts before every hour, so such a reminder is
  // due from midnight.
  const found = db.all<Reminder & { last_day: string; until: string }>(
    `select *, iif(coalesce(substr(time, 12), '') <= ?, ?, ?) as until from reminders
     where person = ? and last_day < until`,
    today.format('HH:mm:ss'),
    dayOf(now),
    yesterday,
    person,
  )
  // Take a daily one at 18:00 with last_day 1 March. At 08:00 on 6 March until is the 5th, so four
  // missed days give one message. At 18:00 until is the 6th, and the next one comes.
  for (const reminder of found) {
    const { id, repeats, title: body, address, last_day, until } = reminder
    // Without a last day only today can count, and not the whole past.
    const isDue = hasDay(reminder, last_day || yesterday, until)
    if (isDue && !repeats) db.run('delete from reminders where id = ?', id)
    else db.run('update reminders set last_day = ? where id = ?', until, id)
    if (isDue) sendMessage(db, now, { person, title: '订阅提醒', body, address: `#${address}` })
  }
}

/** Whether one of its days has come after the first day, up to the last. */
function hasDay(reminder: Reminder, after: string, last: string): boolean {
  const isDue = dueDays(reminder)
  // The first day is left out and the last one is included: after the 2nd and up to the 4th, it
  // tries the 4th and then the 3rd.
  for (let day = dayjs(last); dayOf(day.toDate()) > after; day = day.subtract(1, 'day')) {
    if (isDue(day)) return true
  }
  return false
}

function dueDays({ kind, weekdays, monthdays }: Reminder): (day: dayjs.Dayjs) => boolean {
  if (kind === 'd') return () => true
  const chosen = JSON.parse(kind === 'w' ? weekdays : monthdays) as number[]
  // dayjs gives 0 for Sunday, which is stored as 7.
  if (kind === 'w') return (day) => chosen.includes(day.day() || 7)
  // Whoever chose the 31st means the last day of a shorter month.
  return (day) => chosen.some((date) => Math.min(date, day.daysInMonth()) === day.date())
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
      const weekdays = numbers(data.weekdays, 7)
      const monthdays = numbers(data.monthdays, 31)
      if ((scheduletype === 'w' && !weekdays.length) || (scheduletype === 'm' && !monthdays.length)) {
        // A reminder that never comes is none.
        db.run('delete from reminders where person = ? and address = ?', user.code, curl)
        return ''
      }
      // The reminder being replaced is left out of the count, so that somebody at the limit can
      // still change one.
      checkQuota(db, quota, String(ctitle ?? ''), {
        text: 'reminders where person = ? and address <> ?',
        values: [user.code, curl],
      })
      const time = dtime ? dayjs(String(dtime)) : undefined
      if (time && !time.isValid()) refuse('提醒时间无效')
      // Whoever subscribes in the afternoon to be reminded in the morning, or as the day begins, means tomorrow.
      const isOver = !time || time.format('HH:mm:ss') <= dayjs(now).format('HH:mm:ss')
      // Saved at 12:00 on the 2nd for 09:00, the last day is the 2nd and the first reminder comes
      // on the 3rd. For 18:00 it is the 1st, so today still counts.
      const lastDay = isOver ? dayjs(now) : dayjs(now).subtract(1, 'day')
      const place = { person: user.code, address: remark(curl, 'curl') }
      // Each save sets last_day anew, so a changed time starts from now. A missing brepeat counts
      // as repeating.
      storeRow(db, 'reminders', place, {
        kind: String(scheduletype),
        repeats: Number(brepeat !== false && brepeat !== 0 && brepeat !== '0'),
        time: time?.format('YYYY-MM-DD HH:mm:ss') ?? null,
        title: remark(String(ctitle ?? ''), 'ctitle'),
        weekdays: JSON.stringify(weekdays),
        monthdays: JSON.stringify(monthdays),
        last_day: dayOf(lastDay.toDate()),
      })
      // The values follow the order in which place was written, person and then address, as the
      // placeholders need.
      const id = db.value<number>(
        'select id from reminders where person = ? and address = ?',
        ...Object.values(place),
      )
      return String(id)
    },
  ),
]
