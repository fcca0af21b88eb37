/*
 * Condenses a person's open tasks, unread notices and unread messages into three short strings,
 * which can be compared without loading the lists.
 */
import type { Waiting } from '../../common/wire/waiting'
import type { Db } from '../core/database'

/** Pages ask for it all the time, and load their lists only when a mark differs. */
export function waitingMarks(db: Db, person: string): Waiting {
  // `total` gives 0.0 where there are no rows; `sum` would give null there, and `||` would turn
  // the whole mark into null.
  const found = db.one<Waiting>(
    `select
       (select count(*) || ' ' || total(t.id) || ' ' || total(held) || ' ' || total(urged <> '') || ' ' || total(changes)
         from flow_tasks t join flow_runs r on r.id = run where person = ?1 and ready = 1) as tasks,
       (select count(*) || ' ' || total(id) from flow_tasks where person = ?1 and state = '未读') as notices,
       (select count(*) from web_messages where person = ?1 and read = 0 and created > '') || ' '
         || coalesce((select max(created) from web_messages where person = ?1), '') as messages`,
    person,
  )
  return found ?? { tasks: '', notices: '', messages: '' }
}
