import type { Db } from '../core/database'
import { bare, operation, rawText } from '../core/operation'

/** The style sheet of all pages. */
export function globalCss(db: Db): string {
  return readText(db, 'css')
}

/** One of the texts of which there is one for the whole platform. */
export function readText(db: Db, name: string): string {
  return db.one<{ content: string }>('select content from platform_texts where name = ?', name)?.content ?? ''
}

export function storeText(db: Db, name: string, content: string): void {
  db.run(
    `insert into platform_texts (name, content) values (?, ?)
     on conflict do update set content = excluded.content`,
    name,
    content,
  )
}

export const cssOperations = [
  operation('sysrun_getcss', { right: 'open' }, (_, { db }) => bare(globalCss(db))),
  operation('sysrun_savecss', { fields: { data: rawText }, right: 'designer' }, ({ data }, { db }) => {
    storeText(db, 'css', data)
  }),
]
