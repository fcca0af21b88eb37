import { walkStored } from '../../common/design'
import { parseRecord } from '../../common/record-text'
import { departmentsWithin, openDepartments } from '../company/departments'
import type { Db } from '../core/database'
import type { User } from '../core/operation'
import { mayUse } from '../core/rights'
import type { Form } from './stored-forms'

/** Whether a form says who may use a button. */
export function isRestricted({ buttonRights, guardedButtons }: Form, button: string): boolean {
  return Object.hasOwn(buttonRights, button) || guardedButtons.has(button)
}

/** Whether the form lets this person use the button. What it says nothing of is everybody's. */
export function mayPress(form: Form, button: string, db: Db, user: User | undefined): boolean {
  const rights = Object.hasOwn(form.buttonRights, button) ? form.buttonRights[button] : undefined
  if (rights !== undefined && !mayUse(user, rights)) return false
  const names = form.guardedButtons.get(button)
  if (!names || mayUse(user, 'admin')) return true
  return user !== undefined && names.some((name) => isGranted(db, form.id, name, user))
}

/** Rights to buttons are records of their own: each line names a person, or a department with those below it. */
function isGranted(db: Db, form: string, button: string, { code }: User): boolean {
  return db.has(
    `with granted as (
       select l.cperson, l.cdepartment from vb_button_right_lines l join vo_button_right h on h.keyid = l.headid
       where h.cform = ? and l.cbutton = ?
     ) select 1 from people where code = ? and (code in (select cperson from granted)
         or department in (${departmentsWithin('code in (select cdepartment from granted)')}))`,
    form,
    button,
    code,
  )
}

/** Whom these rights name in vain, since they have left or closed: a line for each form. */
export const outdatedGrants = (db: Db): string[] =>
  db
    .all<{ title: string; names: string }>(
      `select coalesce(nullif(ctitle, ''), cform) as title, group_concat(distinct coalesce(p.name, cdepname) || ' (' ||
         coalesce(p.code, cdepartment) || ')') as names
       from vb_button_right_lines l join vo_button_right h on h.keyid = l.headid
         left join people p on p.code = cperson and p.kind = 'gone'
       where p.code is not null or cdepartment <> '' and cdepartment not in (select code from ${openDepartments})
       group by h.keyid order by title`,
    )
    .map(
      ({ title, names }) =>
        `The rights to buttons of "${title}" name ${names}, no longer there: take the line out, or enter somebody else`,
    )

/** Gives a copy of a form the grants of the original. */
export function copyGrants(db: Db, form: string, copy: string): void {
  const { changes } = db.run(
    `insert into vo_button_right (keyid, zolva_maker, cform, ctitle)
     select ?, zolva_maker, ?, ctitle from vo_button_right where cform = ?`,
    copy,
    copy,
    form,
  )
  if (!changes) return
  const columns = 'line_sortno, cbutton, cperson, cpersonname, cdepartment, cdepname'
  db.run(
    `insert into vb_button_right_lines (headid, ${columns})
     select ?, ${columns} from vb_button_right_lines
     where headid = (select keyid from vo_button_right where cform = ?) order by linekey`,
    copy,
    form,
  )
}

/** When a form gets another design: grants go by the names of buttons, and follow them to others. */
export function followButtons(db: Db, form: string, former: string, design: { list: unknown }): void {
  if (!former) return
  const before = buttonNames(parseRecord<{ list?: unknown }>(former).list)
  const after = buttonNames(design.list)
  const kept = new Set([...after].flatMap(([key, name]) => (before.get(key) === name ? [name] : [])))
  const renamed = [...before].flatMap(([key, name]) => {
    const next = after.get(key)
    return next && next !== name && !kept.has(name) ? [[name, next]] : []
  })
  if (!renamed.length) return
  db.run(
    `update vb_button_right_lines set cbutton = (select value from json_each(?1) where key = cbutton)
     where cbutton in (select key from json_each(?1))
       and headid in (select keyid from vo_button_right where cform = ?2)`,
    JSON.stringify(Object.fromEntries(renamed)),
    form,
  )
}

/** By their keys, which a button keeps. */
const buttonNames = (list: unknown): Map<unknown, string> =>
  new Map(
    [...walkStored(list)].flatMap(({ type = '', key, name }) =>
      /^(button|dropdownbtn)$/.test(type) && key && name ? [[key, String(name)] as const] : [],
    ),
  )

interface ButtonState {
  target?: unknown
  targetfun?: unknown
  btnauth?: unknown
}

/**
 * The buttons whose use somebody grants, by their names. Commands that only such buttons give are there too, by their
 * usual names such as "button_del", with the buttons that give them: the server knows what is done, not by which button.
 */
export function guardedButtonsOf(states: unknown): Map<string, string[]> {
  const buttons = (Array.isArray(states) ? (states as (ButtonState | null)[]) : [])
    .filter((state) => state?.target)
    .map((state) => ({
      name: String(state?.target),
      command: `button_${String(state?.targetfun ?? '')}`,
      isGuarded: String(state?.btnauth) === '1',
    }))
  const guarded = new Map(buttons.flatMap(({ name, isGuarded }) => (isGuarded ? [[name, [name]]] : [])))
  // One of them may be called like the command, which the others give as well.
  for (const { command } of buttons) {
    const givers = buttons.filter((button) => button.command === command)
    if (!['button_', 'button_custom'].includes(command) && givers.every(({ isGuarded }) => isGuarded))
      guarded.set(
        command,
        givers.map(({ name }) => name),
      )
  }
  return guarded
}
