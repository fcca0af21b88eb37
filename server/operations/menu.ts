/*
 * Counts how often a person opens a function of the menu, keeps their favourites, and tells a page
 * whether a function may be opened. Each operation goes through findFunction first, so a function
 * that is missing or not allowed is refused before anything is written. Counts and favourites
 * share one row per person and function.
 */
import type { CallContext } from '../core/operation'
import { flag, operation, refuse, required } from '../core/operation'
import { mayUse } from '../core/rights'

interface MenuRow {
  code: string
  name: string
  page: string
  rights: string
}

export const menuOperations = [
  operation('sysrun_menulog', { fields: { menucode: required }, right: 'user' }, ({ menucode }, context) => {
    const { code } = findFunction(menucode, context)
    // The first use inserts 1 and later ones add to it, so the third leaves 3.
    context.db.run(
      `insert into menu_use (person, menu, uses) values (?, ?, 1)
       on conflict (person, menu) do update set uses = uses + 1`,
      context.user.code,
      code,
    )
  }),
  operation(
    'sysrun_menufav',
    { fields: { menucode: required, bfav: flag }, right: 'user' },
    ({ menucode, bfav }, context) => {
      const { code } = findFunction(menucode, context)
      // On a conflict only `favourite` changes, so the count in the same row survives.
      context.db.run(
        `insert into menu_use (person, menu, favourite) values (?, ?, ?)
         on conflict (person, menu) do update set favourite = excluded.favourite`,
        context.user.code,
        code,
        Number(bfav),
      )
    },
  ),
  operation('sysrun_menuvalidate', { fields: { code: required }, right: 'user' }, ({ code }, context) => {
    const { name, page } = findFunction(code, context)
    return { ccode: code, cname: name, cpage: page }
  }),
]

/** A function of the menu that the caller may open. */
function findFunction(code: string, { db, user }: CallContext): MenuRow {
  const found = db.one<MenuRow>('select code, name, page, rights from menu where code = ?', code)
  if (!found) return refuse(`功能 ${code} 不存在`)
  // `rights` is read here only to decide; the operations pass none of it on.
  return mayUse(user, found.rights) ? found : refuse(`没有打开“${found.name}”的权限`)
}
