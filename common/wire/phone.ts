/** What the phone app's lists show of a task, a notice or a request. */
export interface WorkItem {
  ctitle: string
  /** Where it stands in the whole list; some servers don't tell. */
  place?: string
  cdescription: string
  /** "通过", "驳回", "审批中"… */
  cstate: string
  ddate: string
  dcompdate: string
  /** "1" once it was read. */
  bread: string
  /** Empty for a record of the older server pages. */
  cformid: string
  cvoucherid: string
  cvoucherno: string
  cnodeid: string
  cversion: string
  /** "work" for a task that can only be agreed to. */
  cverytype: string
  /** "zf" for a notice that somebody forwarded. */
  ctype: string
}

/** One that somebody, or the server, has sent to the app's user. */
export interface StoredMessage {
  id: string
  /** Where it stands in the whole list; some servers don't tell. */
  place?: string
  ctitle: string
  cmsg: string
  ddate: string
  /** The page that the message points to; empty for none. */
  curl: string
  bread: string
}

/** People who check in alike. */
export interface StoredCheckGroup {
  id: string
  cckname: string
  cckcode: string
  /** "02": anywhere and at any time. */
  ccktype: string
  ila: number | string
  iln: number | string
  /** Metres around that place. */
  idistance: number | string
  /** "1": a check-in needs a photo. */
  bphoto: string
}

/** One row for each shift of each group. Of its dates only the time of day counts. */
export interface Shift {
  bs_checkgrouptime_id: string
  bs_checkgrouptime_autoid: string
  dbegin: string
  dend: string
}

/** One of the user's check-ins. */
export interface CheckRow {
  id: string
  ddate: string
  caddr: string
  cmsg: string
}
