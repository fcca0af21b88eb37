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
