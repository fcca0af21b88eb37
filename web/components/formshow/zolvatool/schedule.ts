/*
 * Holds the reminder that one user has set for one page address, and carries it to and from the
 * server. Loading merges the stored reminder into the defaults, while saving and ending both go
 * through one inner function that sends the whole info and keeps the id it gets back. The methods
 * work on the object through "this", so they must be called on it and not passed around loose.
 */
import { say } from '@common/sentence'
import type { ScheduleInfo } from '@common/wire/schedule'
import { formatDate } from '@/lib/format/dates'
import { toast } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { accepted, callOperation, Refusal } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'
import { getLang } from '@/lib/translation'

/** The user's reminder of the page with the given address. */
export interface Schedule {
  info: ScheduleInfo
  /** Why nobody knows whether there is one. */
  fault: string
  load(): Promise<void>
  /** Of a date its time of day alone counts. */
  setTime(date: string | null): void
  /** Tells whether it is stored. */
  save(): Promise<boolean>
  /** Tells whether there is none any more. */
  end(): Promise<boolean>
}

export function createSchedule(curl: string): Schedule {
  async function store(info: ScheduleInfo, done: string): Promise<boolean> {
    try {
      const reply = await callOperation('sysrun_saveschedule', {
        data: JSON.stringify(info),
      })
      // The id from the reply is kept on the object that was sent, so the next save of that object
      // carries it.
      info.id = accepted(reply).result ?? ''
      toast.done(done)
      return true
    } catch (error) {
      tellFailure(error)
      return false
    }
  }

  return {
    info: {
      scheduletype: 'd',
      brepeat: true,
      dtime: null,
      ctitle: getLang(say`[${document.title}]订阅提醒`),
      weekdays: [],
      monthdays: [],
      id: '',
      curl,
    },
    fault: '',
    async load() {
      this.fault = ''
      try {
        const { result } = accepted(await callOperation('sysrun_getschedule', { curl }))
        if (!result) return
        // The page's own address comes last and wins over one in the result.
        Object.assign(this.info, result, { curl })
        this.setTime(result.dtime)
      } catch (error) {
        // Most pages have no reminder yet.
        if (error instanceof Refusal) console.info(error.message)
        else this.fault = failureText(error)
      }
    },
    setTime(date) {
      // An empty date becomes null, and "2026-03-02T09:30:00" becomes "2026-03-02 09:30:00".
      this.info.dtime = (date && formatDate(date, 'YYYY-MM-DD HH:mm:ss')) || null
    },
    async save() {
      const { scheduletype, weekdays, monthdays } = this.info
      // A daily reminder needs no day, while a weekly or monthly one with an empty list stops
      // before any call.
      const isMissing = { d: false, w: !weekdays.length, m: !monthdays.length }[scheduletype]
      if (isMissing) {
        toast.warning('请选择提醒的日期')
        return false
      }
      return store(this.info, '设定成功')
    },
    async end() {
      // Ending means storing a weekly reminder without weekdays, which save() would refuse. A copy
      // is sent, so the user's choices stay, and the id must be cleared separately.
      if (!(await store({ ...this.info, scheduletype: 'w', weekdays: [] }, '已取消订阅'))) return false
      this.info.id = ''
      return true
    },
  }
}
