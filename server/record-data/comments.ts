/*
 * Keeps the comments that users write on records, with their answers and likes. The record is
 * checked with `checkTarget` before anything is shown or changed, for a single comment by way of
 * `findComment`. All rows come from the same `selection`, seen by the person who asks, and
 * `commentOf` gives them the client's shape. Saving and liking read the comment again afterwards,
 * so their answers tell what is stored.
 */
import { isBlankText } from '../../common/blank-text'
import { say } from '../../common/sentence'
import type { Db } from '../core/database'
import { timeOf } from '../core/dates'
import { madeOnce, making } from '../core/made-once'
import { operation, record, refuse, required, text, type User } from '../core/operation'
import { mapInPieces } from '../core/pace'
import { checkQuota, countWritten, type Quota } from '../core/quota'
import { insertRow } from '../core/rows'
import { isOnAfterwards, turning } from './marks'
import { checkTarget } from './target'

/**
 * `parent` is null for a comment on the record itself, and then `answered` and its name are null
 * too. `liked` is 0 or 1 and is about the person who asks.
 */
interface CommentRow {
  id: number
  target: string
  record_key: string
  parent: number | null
  writer: string
  writer_name: string
  answered: string | null
  answered_name: string | null
  content: string
  created: string
  likes: number
  liked: number
}

interface Person {
  id: string
  nickName: string
  avatar: string
}

/**
 * Only `threadOf` fills `commentList`; a comment that was just saved comes with an empty one.
 */
export interface Comment {
  id: string
  commentUser: Person
  targetUser: Person
  content: string
  createDate: string
  moment: string
  approves: number
  myapprove: '0' | '1'
  commentList: Comment[]
}

/**
 * The first `?` is the person whose like is looked up, so callers bind it before the values of the
 * condition they append. The left joins keep comments that answer nobody.
 */
const selection = `
  select c.id, c.target, c.record_key, c.parent, c.writer, w.name as writer_name, p.writer as answered, a.name as answered_name,
    c.content, c.created, (select count(*) from comment_likes where comment = c.id) as likes,
    exists (select 1 from comment_likes where comment = c.id and person = ?) as liked
  from comments c join people w on w.code = c.writer
    left join comments p on p.id = c.parent left join people a on a.code = p.writer`

const personOf = (code: string | null, name: string | null): Person => ({
  id: code ?? '',
  nickName: name ?? '',
  avatar: '',
})

function commentOf(row: CommentRow): Comment {
  return {
    id: String(row.id),
    commentUser: personOf(row.writer, row.writer_name),
    targetUser: personOf(row.answered, row.answered_name),
    content: row.content,
    createDate: timeOf(row.created),
    moment: row.created,
    approves: row.likes,
    myapprove: row.liked ? '1' : '0',
    commentList: [],
  }
}

/** The newest first; the answers below each in the order in which they were written. */
async function threadOf(db: Db, person: string, target: string, key: string): Promise<Comment[]> {
  const ids = db.list<number>(
    'select id from comments where target = ? and record_key = ? order by id',
    target,
    key,
  )
  // One by one: with their pictures they run to megabytes.
  const rows = (
    await mapInPieces(ids, (id) => db.all<CommentRow>(`${selection} where c.id = ?`, person, id))
  ).flat()
  // All comments are made before any is hung up, so that an answer finds its parent wherever that
  // stands among the rows.
  const comments = new Map(rows.map((row) => [row.id, commentOf(row)]))
  const thread: Comment[] = []
  // With 1, 2 (answers 1), 3 and 4 (answers 2), the thread becomes 1 and 3, with 2 below 1 and 4
  // below 2. An answer whose parent is not among the rows is left out.
  for (const { id, parent } of rows) {
    const comment = comments.get(id)
    if (!comment) continue
    if (parent === null) thread.push(comment)
    else comments.get(parent)?.commentList.push(comment)
  }
  // Only the top level is turned round, here to 3, 1; the lists of answers keep the order of their
  // ids.
  return thread.reverse()
}

function findComment(db: Db, id: string, user: User): CommentRow {
  // The check goes by the target and key stored with the comment, not by anything the client says
  // about it. An id that is no number becomes 0.
  const found =
    db.one<CommentRow>(`${selection} where c.id = ?`, user.code, Number(id) || 0) ?? refuse('评论已不存在')
  checkTarget(found.target, found.record_key, { db, user })
  return found
}

/** For each writer, so that nobody uses up the others' room. */
export const quota: Quota = {
  title: say`您对这张单据的评论`,
  column: 'content',
  most: 500,
  megabytes: 20,
  advice: say`图片和长文请作为附件上传`,
}

/**
 * Numbers are taken as well as texts; anything else, a missing field included, counts as empty.
 */
const textOf = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? `${value}` : '')

export const commentOperations = [
  operation(
    'sysrun_getcomment',
    { fields: { sourceid: required, target: required }, right: 'user' },
    ({ sourceid, target }, { db, user }) => {
      checkTarget(target, sourceid, { db, user })
      return threadOf(db, user.code, target, sourceid)
    },
  ),
  operation(
    'sysrun_savecomment',
    {
      fields: { comment: record, ...making },
      right: 'user',
      changes: 'once',
      bodyLimit: 16 * 1024 * 1024,
    },
    ({ comment, ...tries }, context) => {
      const { db, user, now } = context
      const content = textOf(comment.ccontent).trim()
      const [parent, key, target] = ['cparentid', 'csourceid', 'ctarget'].map((name) =>
        text(textOf(comment[name]), name),
      )
      if (isBlankText(content)) return refuse('请输入回复内容')
      if (!key || !target) return refuse('评论缺少单据')
      checkTarget(target, key, { db, user })
      // True if a parent is named but does not belong to this very record, so an answer cannot
      // hang below a comment on another one.
      const answered =
        parent &&
        !db.has(
          'select 1 from comments where id = ? and target = ? and record_key = ?',
          Number(parent) || 0,
          target,
          key,
        )
      if (answered) refuse('评论已不存在')
      // The order of these fields matters: `Object.values` below binds them to the question marks
      // one after the other.
      const place = { target, record_key: key, parent: parent ? Number(parent) : null, writer: user.code }
      // `made` is the id from an earlier try, or '' if there is none, which becomes 0. The
      // comparison says `parent is ?` because `=` is never true for null in SQL, and comments
      // without a parent would not be recognised.
      const id = madeOnce(tries, context, (made = '') => {
        // Other words are another comment: their writer may have seen the first one in the list.
        const isSame = db.has(
          `select 1 from comments
           where id = ? and target = ? and record_key = ? and parent is ? and writer = ? and content = ?`,
          Number(made),
          ...Object.values(place),
          content,
        )
        // Returns before the quota is checked and counted, so a repeated request uses up no room.
        if (isSame) return made
        checkQuota(db, quota, content, {
          text: 'comments where target = ? and record_key = ? and writer = ?',
          values: [target, key, user.code],
        })
        // Counts bytes, not characters: a Chinese character usually takes three in UTF-8.
        countWritten(user.code, now, Buffer.byteLength(target + key + content))
        return String(insertRow(db, 'comments', { ...place, content, created: now.toISOString() }))
      })
      return commentOf(findComment(db, id, user))
    },
  ),
  operation(
    'sysrun_savecommentapprove',
    {
      fields: { keyid: required, myapprove: text },
      right: 'user',
      changes: ({ myapprove }: { myapprove: string }) => turning(myapprove),
    },
    ({ keyid, myapprove: wanted }, { db, user }) => {
      const { id, liked } = findComment(db, keyid, user)
      // Either statement may be repeated: a like that is already there is passed over, and
      // deleting one that is not there changes nothing.
      if (isOnAfterwards(wanted, Boolean(liked)))
        db.run('insert or ignore into comment_likes (comment, person) values (?, ?)', id, user.code)
      else db.run('delete from comment_likes where comment = ? and person = ?', id, user.code)
      // Read again rather than worked out from the old number, so the count is that of the table
      // after the change.
      const { approves: approve, myapprove } = commentOf(findComment(db, keyid, user))
      return { approve, myapprove }
    },
  ),
]
