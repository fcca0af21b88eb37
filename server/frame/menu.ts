import { foldCase } from '../../common/fold-case'
import { say } from '../../common/sentence'
import type { MenuNode } from '../../common/wire/frame'
import { fitting, holding } from '../company/patterns'
import type { CallContext } from '../core/operation'
import { flag, operation, refuse, reply, required, text, unread } from '../core/operation'
import { mayUse } from '../core/rights'
import { storeRow } from '../core/rows'
import { mayOpenPage } from './menu-pages'

/** An entry of the function menu with what its user made of it. */
interface MenuRow {
  code: string
  name: string
  page: string
  open_type: string
  parent: string
  rights: string
  sort: number
  icon: string
  work_item: number
  uses: number
  favourite: number
  start_place: number
}

/** How many functions count as the frequent ones. */
const frequentFunctions = 8

export const menuOperations = [
  operation(
    'sysrun_getmenu',
    { fields: { hidedb: flag, mcode: unread }, right: 'user' },
    ({ hidedb }, context) => {
      const entries = readMenu(context).filter(({ work_item }) => !(hidedb && work_item))
      const functions = entries.filter(({ page }) => page)
      return reply({
        result: nodesBelow('', entries),
        result1: functions
          .filter(({ start_place }) => start_place)
          .sort((a, b) => a.start_place - b.start_place)
          .map(({ code, name, page, open_type }) => ({
            menucode: code,
            menuname: name,
            page,
            copentype: open_type,
          })),
        result2: functions
          .filter(({ uses }) => uses)
          .sort((a, b) => b.uses - a.uses)
          .slice(0, frequentFunctions)
          .map(nodeOf),
        result3: functions.filter(({ favourite }) => favourite).map(nodeOf),
        // The demo company has no script of its own for the main window.
        indexfun: '',
      })
    },
  ),
  operation('sysrun_searchfun', { fields: { key: required }, right: 'user' }, ({ key }, context) => {
    const found = fitting('translation', holding(key))
    const translated = new Set(
      context.db.list(`select source from translations where ${found.text}`, ...found.values),
    )
    return readMenu(context)
      .filter(({ name, page }) => page && (foldCase(name).includes(foldCase(key)) || translated.has(name)))
      .map(({ code, name, page }) => ({
        label: name,
        // The frame opens what has exactly these three parts.
        value: [code, name.replaceAll('~', '～'), page.replaceAll('~', '%7E')].join('~'),
      }))
  }),
  operation('sysrun_platmenu', { fields: { key: text }, right: 'user' }, ({ key }, context) => {
    const entries = readMenu(context)
    const parentOf = new Map(entries.map(({ code, parent }) => [code, parent]))
    // The control panel asks by its own code and shows the module that it belongs to.
    let module = key
    while (parentOf.get(module)) module = parentOf.get(module) ?? ''
    return entries
      .filter(({ code, parent, page }) => code === module || (parent === module && !page))
      .map(({ code, name }) => ({
        label: name,
        items: entries
          .filter((entry) => entry.parent === code && entry.page && entry.code !== key)
          .map(cardOf),
      }))
      .filter(({ items }) => items.length)
  }),
  operation(
    'sysrun_menulog',
    { fields: { menucode: required }, right: 'user', changes: 'once' },
    ({ menucode }, context) => {
      const { code } = findFunction(menucode, context)
      context.db.run(
        `insert into menu_use (person, menu, uses) values (?, ?, 1)
       on conflict (person, menu) do update set uses = uses + 1`,
        context.user.code,
        code,
      )
    },
  ),
  operation(
    'sysrun_menufav',
    { fields: { menucode: required, bfav: flag }, right: 'user', changes: 'again' },
    ({ menucode, bfav }, context) => {
      const { code } = findFunction(menucode, context)
      storeRow(context.db, 'menu_use', { person: context.user.code, menu: code }, { favourite: Number(bfav) })
    },
  ),
  operation('sysrun_menuvalidate', { fields: { code: required }, right: 'user' }, ({ code }, context) => {
    const { name, page } = findFunction(code, context)
    return { ccode: code, cname: name, cpage: page }
  }),
]

/** All entries that the caller may open, in their order. */
function readMenu({ db, user }: CallContext): MenuRow[] {
  const entries = db.all<MenuRow>(
    `select menu.*, coalesce(uses, 0) as uses, coalesce(favourite, 0) as favourite,
       coalesce(start_place, 0) as start_place
     from menu left join menu_use on menu = code and person = ? order by parent, sort`,
    user.code,
  )
  // A group may have a page of its own, which is closed while functions in it are open.
  return entries
    .filter(({ rights }) => mayUse(user, rights))
    .map((entry) => (mayOpenPage(entry.page, { db, user }) ? entry : { ...entry, page: '' }))
}

/** The tree below an entry, without groups that hold nothing for this user. */
function nodesBelow(parent: string, entries: MenuRow[]): MenuNode[] {
  return entries
    .filter((entry) => entry.parent === parent)
    .map((entry) => ({ ...nodeOf(entry), items: nodesBelow(entry.code, entries) }))
    .filter(({ cpage, items }) => cpage || items.length)
}

function nodeOf(entry: MenuRow) {
  return {
    ccode: entry.code,
    cname: entry.name,
    cpage: entry.page,
    copentype: entry.open_type,
    cparent: entry.parent,
    cpower: entry.rights,
    csort: String(entry.sort),
    bfav: String(entry.favourite),
    icon: entry.icon,
  }
}

/** A new window takes its address from the server's base address, a tab from the client's own page. */
function cardOf({ code, name, page, open_type }: MenuRow) {
  const ownPage = open_type === 'newwin' && page.startsWith('#')
  return { label: name, value: code, url: ownPage ? `zolva/go.htm${page}` : page, type: open_type }
}

/** A function of the menu that the caller may open. */
function findFunction(code: string, { db, user }: CallContext): Pick<MenuRow, 'code' | 'name' | 'page'> {
  const found = db.one<MenuRow>('select code, name, page, rights from menu where code = ?', code)
  if (!found) return refuse(say`功能 ${code} 不存在`)
  const isOpen = mayUse(user, found.rights) && mayOpenPage(found.page, { db, user })
  return isOpen ? found : refuse(say`没有打开“${found.name}”的权限`)
}
