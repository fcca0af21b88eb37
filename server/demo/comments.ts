/*
 * Adds the comments of a JSON file to the newest orders, each with its tree of answers. A comment
 * is inserted before its answers, because they need its id as their parent.
 */
import type { Db } from '../core/database'
import { insertRow } from '../core/rows'
import { readDemoFile } from './files'

interface DemoComment {
  /** 1 is the newest order. */
  order?: number
  person: string
  hoursAgo: number
  text: string
  answers?: DemoComment[]
}

/** What the demo company's people have said about their newest orders. */
export function fillComments(db: Db, now: Date): void {
  const orders = db.list('select keyid from vo_order order by ccode desc limit 5')

  function add(
    { person, hoursAgo, text, answers = [] }: DemoComment,
    key: string,
    parent: number | null = null,
  ): void {
    const created = new Date(now.getTime() - hoursAgo * 3_600_000).toISOString()
    const place = { target: 'order', record_key: key, parent, writer: person }
    const id = insertRow(db, 'comments', { ...place, content: text, created })
    // Answers take the order of their parent; an order number of their own isn't read.
    for (const answer of answers) add(answer, key, id)
  }
  for (const comment of readDemoFile<DemoComment[]>('company/comments.json')) {
    // Order 3 is orders[2]. With only two orders there is no key, and the comment is left out with
    // its answers.
    const key = orders[(comment.order ?? 1) - 1]
    if (key) add(comment, key)
  }
}
