import type { Db } from '../core/database'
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
  const orders = db.all<{ keyid: string }>('select keyid from vo_order order by ccode desc limit 5')

  function add({ person, hoursAgo, text, answers = [] }: DemoComment, key: string, parent?: number): void {
    const created = new Date(now.getTime() - hoursAgo * 3_600_000).toISOString()
    const { id } = db.run(
      'insert into comments (target, record_key, parent, writer, content, created) values (?, ?, ?, ?, ?, ?)',
      'order',
      key,
      parent ?? null,
      person,
      text,
      created,
    )
    for (const answer of answers) add(answer, key, id)
  }
  for (const comment of readDemoFile<DemoComment[]>('company/comments.json')) {
    const key = orders[(comment.order ?? 1) - 1]?.keyid
    if (key) add(comment, key)
  }
}
