/** What mails say. All copies of a mail share one text, which is written before them: it may have 40 MB. */
import { randomUUID } from 'node:crypto'
import type { Db } from '../core/database'
import { yieldToOthers } from '../core/pace'
import { refuse } from '../core/refusal'
import { portionsOf } from './portions'

/** How a mail names its text. */
export interface NamedText {
  text: string
  /** In bytes. */
  size: number
}

/** What a mail says, a piece at a time. */
export async function* contentIn(db: Db, { text, size }: NamedText): AsyncGenerator<string> {
  for (let place = 0, left = size; left > 0; place++) {
    const sql = 'select content from mail_texts where text = ? and place = ?'
    const content = db.value(sql, text, place) ?? refuse('邮件不存在或已被删除')
    left -= Buffer.byteLength(content)
    yield content
    await yieldToOthers()
  }
}

export async function contentOf(db: Db, mail: NamedText): Promise<string> {
  const pieces: string[] = []
  for await (const piece of contentIn(db, mail)) pieces.push(piece)
  return pieces.join('')
}

/** What is written at once, with its length in characters: each time waits for the disk. */
const writtenAtOnce = { count: 50, size: 500_000 }

type Named<Contents> = { [At in keyof Contents]: NamedText }

/** Stores texts for the mails that `work` adds. What none of them names goes again. */
export async function withTexts<const Contents extends readonly string[], Result>(
  db: Db,
  contents: Contents,
  work: (texts: Named<Contents>) => Result,
): Promise<Awaited<Result>> {
  const texts = contents.map((content) => ({ text: randomUUID(), size: Buffer.byteLength(content) }))
  const pieces = contents.flatMap((content, at) =>
    piecesOf(content).map((piece, place) => ({ piece, place, text: texts[at]?.text ?? '' })),
  )
  try {
    for (const some of portionsOf(pieces, writtenAtOnce, ({ piece }) => piece.length)) {
      db.transaction(() => {
        for (const { text, place, piece } of some)
          db.run('insert into mail_texts (text, place, content) values (?, ?, ?)', text, place, piece)
      })
      await yieldToOthers()
    }
    return await work(texts as Named<Contents>)
  } finally {
    for (const { text } of texts) dropUnnamed(db, 'text = ?', text)
  }
}

const dropUnnamed = (db: Db, which: string, ...values: string[]) =>
  db.run(
    `delete from mail_texts where ${which} and not exists (select 1 from mails where text = mail_texts.text)`,
    ...values,
  )

/** None ends within a character, nor within the id of a file: who looks for what names one reads them one by one. */
export function piecesOf(content: string): string[] {
  const pieces: string[] = []
  for (let start = 0; start < content.length;) {
    const end = start + writtenAtOnce.size
    const [rest = ''] = /^[\da-f\udc00-\udfff-]*/i.exec(content.slice(end, end + 36)) ?? []
    pieces.push(content.slice(start, end + rest.length))
    start = end + rest.length
  }
  return pieces
}

/** At a start: in an older version texts stood in the mails themselves, and an end may have come before a mail. */
export async function settleTexts(db: Db): Promise<void> {
  dropUnnamed(db, 'true')
  if (!db.has("select 1 from pragma_table_info('mails') where name = 'content'")) return
  // What a power cut takes back is moved by the next start.
  db.script('pragma synchronous = normal')
  for (const id of db.list('select id from mails where octet_length(content) > 0')) {
    const content = db.value('select content from mails where id = ?', id) ?? ''
    await withTexts(db, [content], ([{ text, size }]) =>
      db.run("update mails set text = ?, size = ?, content = '' where id = ?", text, size, id),
    )
  }
  db.script('pragma synchronous = full; alter table mails drop column content')
}
