import type { Db } from '../core/database'
import { operation } from '../core/operation'

/** Titles and codes of portal parts. Their designs stand among the forms, and know nothing of these. */
export const portalPartOperations = [
  // One that was named and never saved is none yet.
  operation('sysrun_getportalpart', { right: 'designer' }, (_, { db }) =>
    db.all<{ id: string; ctitle: string; cpartcode: string; objindex: number }>(
      `select id, portal_parts.title as ctitle, code as cpartcode, place as objindex
       from portal_parts join forms using (id) order by place, id`,
    ),
  ),
]

export const partTitle = (db: Db, id: string): string | undefined =>
  db.value('select title from portal_parts where id = ?', id)

/** Gives a part its title, wherever that shows. */
export function namePart(db: Db, id: string, title: string): void {
  db.run(
    `insert into portal_parts (id, code, title, place)
     values (?1, ?1, ?2, (select coalesce(max(place), 0) + 1 from portal_parts))
     on conflict do update set title = excluded.title`,
    id,
    title,
  )
  db.run("update forms set title = ? where id = ? and kind = 'part'", title, id)
}
