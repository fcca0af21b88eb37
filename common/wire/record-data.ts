export interface Writer {
  id: string
  nickName: string
  avatar?: string
}

/** What somebody has said about a record. */
export interface StoredComment {
  id: string
  commentUser: Writer
  targetUser?: Writer
  content: string
  /** By the company's clock. */
  createDate: string
  /** The same for readers anywhere. Some servers don't tell it. */
  moment?: string
  approves?: number | string
  /** "1" while the user likes it. */
  myapprove?: string
  commentList?: StoredComment[] | null
}

/** Somebody who has opened a record. */
export interface Visitor {
  cusercode: string
  cusername: string
  ddate: string
}

/** A reminder of a page. */
export interface ScheduleInfo {
  /** Daily, weekly or monthly. */
  scheduletype: string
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
