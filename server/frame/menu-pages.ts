import { clientPages } from '../../common/client-pages'
import { routeIn } from '../../common/client-route'
import { safeUrl } from '../../common/safe-url'
import { say, typed, type Sentence } from '../../common/sentence'
import type { Tile } from '../../common/wire/frame'
import { companyOf, type Company, type MenuEntry } from '../company/company'
import type { Db } from '../core/database'
import { mayUse } from '../core/rights'
import { sayOf } from '../core/said'
import { showsAnything } from '../rights/access'
import type { Caller } from '../rights/forms'
import { formsOf } from '../rights/stored-forms'

/**
 * The forms of a list and of a model's records that have the same name. The records' form is called so, for approvals,
 * messages and drafts know it by that, unless designers have made a page of the list under that name.
 */
export function formsNamed(db: Db, name: string): { list: string; record: string } {
  const { folder, lists, models } = companyOf(db)
  const form = formsOf(db).get(name)
  if (!lists.has(name) || !models.has(name)) return { list: name, record: name }
  if (form?.lists.includes(name) && !form.models.includes(name))
    return { list: name, record: `${name}-record` }
  // What the company has designed in its own files, its menus mean, unless that is the form of the records alone.
  const isOfRecords = form?.models.includes(name) && !form.lists.includes(name)
  const isMeant = !isOfRecords && folder.find(`forms/${name}.json`)
  return { list: isMeant ? name : `${name}-list`, record: name }
}

/** An entry of a menu that leads somewhere, with the file in which it stands. */
export interface MenuLink {
  file: string
  name: string
  address: string
}

export function linksIn({ menu, mobileMenu }: Company): MenuLink[] {
  const inMenu = (entries: MenuEntry[] = []): MenuLink[] =>
    entries.flatMap(({ name, page, items }) => [
      ...(page ? [{ file: 'company/menu.json', name, address: readAddress(page) }] : []),
      ...inMenu(items),
    ])
  const inTiles = (tiles: Tile[] = []): MenuLink[] =>
    tiles.flatMap(({ text, url, children }) => [
      ...(url ? [{ file: 'company/mobile-menu.json', name: text, address: readAddress(url) }] : []),
      ...inTiles(children),
    ])
  return [...inMenu(menu), ...inTiles(mobileMenu)]
}

const client = '/zolva/go.htm'

/** Pages of the web client by their route, "#/show?formid=…", however a menu writes them; other addresses as they are. */
function readAddress(address: string): string {
  const route = routeIn(address, (page) => `/${page.replace(/^\/|\?.*/g, '')}` === client)
  return route ? `#${route}` : address.trim()
}

const formAddress = /^(#\/(?:show|pshow|scshow)\?(?:[^#]*&)?formid=)([\w-]+)/i

/** The form that a page of the web client shows, and whether it asks for a record there. Other servers have their own. */
export function namedForm(address = ''): { name: string; isRecord: boolean } | undefined {
  const name = formAddress.exec(address)?.[2]
  return name ? { name, isRecord: /[?&](?:isnew|key)=/.test(address) } : undefined
}

const ownPages: Partial<Record<string, string>> = { form: 'show', data: 'pshow', screen: 'scshow' }

/** The address of a page by its kind: that of forms shows others without their charts, and theirs keep no records. */
export function wholePage(db: Db, address: string): string {
  const page = ownPages[formsOf(db).get(namedForm(address)?.name ?? '')?.kind ?? '']
  return page ? address.replace(/^#\/\w+/, `#/${page}`) : address
}

export function partlyShown(pages: string[]): Sentence[] {
  const isForm = (page: string) => page.startsWith('#/show?')
  return [
    ...sayOf(
      pages.filter((page) => !isForm(page)),
      (names) => say`请把地址改为 ${names}，否则图表等不会显示`,
    ),
    ...sayOf(pages.filter(isForm), (names) => say`请把地址改为 ${names}，否则不能保存单据`),
  ]
}

/** The address of a menu with the form that it means: that of a list, unless it asks for a record. */
export function pageOf(db: Db, address = ''): string {
  const page = readAddress(address)
  const { name, isRecord } = namedForm(page) ?? {}
  if (!name) return page
  const { list, record } = formsNamed(db, name)
  const meant = page.replace(formAddress, (_, path: string) => path + (isRecord ? record : list))
  return wholePage(db, meant)
}

/** Whether there may be such a page: one of the web client, with its form where it shows one, or a path of the server. */
export function isPage(address: string): boolean {
  // Another server may have any page.
  if (/^https?:/i.test(address)) return true
  const [, page] = /^#\/([^/?]*)/.exec(address) ?? []
  if (page === undefined) return /[/.]/.test(safeUrl(address)) && !/^www\./i.test(address)
  return /^(?:p|sc)?show$/i.test(page)
    ? namedForm(address) !== undefined
    : clientPages.has(page.toLowerCase())
}

/** For whoever has stored an address that leads nowhere, or not to all that its page shows. */
export function lostPage(db: Db, address: string): Sentence[] {
  const page = pageOf(db, address)
  const { name } = namedForm(page) ?? {}
  const isThere = !page || (isPage(page) && (!name || formsOf(db).has(name)))
  if (!isThere) return [say`地址“${typed(address)}”没有对应的页面，打开后没有内容`]
  const written = readAddress(address)
  return partlyShown(wholePage(db, written) === written ? [] : [page])
}

/**
 * Whether the user may open the form of a page, if it has one, and gets anything to see there: portal pages and screens
 * hold more than their lists. A task opens its record, and no function of a menu.
 */
export function mayOpenPage(page: string, caller: Caller): boolean {
  const form = formsOf(caller.db).get(namedForm(page)?.name ?? '')
  if (!form) return true
  return mayUse(caller.user, form.rights) && (!/^#\/show\?/i.test(page) || showsAnything(form, caller))
}

/** The functions that phones offer to a user, without groups that hold nothing for them. */
export function tilesFor(caller: Caller, entries = companyOf(caller.db).mobileMenu): Tile[] {
  return entries.flatMap(({ rights = 'user', url, children = [], ...tile }) => {
    const page = pageOf(caller.db, url)
    const inside = tilesFor(caller, children)
    const isOpen = children.length ? inside.length > 0 : mayOpenPage(page, caller)
    return isOpen && mayUse(caller.user, rights) ? { ...tile, url: phoneAddress(page), children: inside } : []
  })
}

/** Phones know whole addresses, and paths of the server. */
function phoneAddress(page: string): string {
  if (!page || /^https?:/i.test(page)) return page
  return page.startsWith('#') ? client + page : page.replace(/^\/?/, '/')
}
