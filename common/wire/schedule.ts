/** When a user is reminded of a page. */
export interface ScheduleInfo {
  /** Daily, weekly or monthly. */
  scheduletype: 'd' | 'w' | 'm'
  brepeat: unknown
  /** "yyyy-MM-dd HH:mm:ss" in the user's own time, of which the time counts. Without one it comes as the day begins. */
  dtime: string | null
  ctitle: string
  /** 1 is Monday. */
  weekdays: number[]
  monthdays: number[]
  id: string
  curl: string
}
