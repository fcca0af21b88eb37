import type { Tile } from '../../common/wire/frame'
import { companyOf, type Company, type MenuEntry } from '../company/company'
import type { Db } from '../core/database'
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
      ...(page ? [{ file: 'company/menu.json', name, address: page }] : []),
      ...inMenu(items),
    ])
  const inTiles = (tiles: Tile[] = []): MenuLink[] =>
    tiles.flatMap(({ text, url, children }) => [
      ...(url ? [{ file: 'company/mobile-menu.json', name: text, address: url }] : []),
      ...inTiles(children),
    ])
  return [...inMenu(menu), ...inTiles(mobileMenu)]
}

const formAddress = /(#\/(?:show|pshow|scshow)\?(?:[^#]*&)?formid=)([\w-]+)/

/** The form that an address of a menu names, and whether it asks for a record there. */
export function namedForm(address = ''): { name: string; isRecord: boolean } | undefined {
  const name = formAddress.exec(address)?.[2]
  return name ? { name, isRecord: /[?&](?:isnew|key)=/.test(address) } : undefined
}

/** The address of a menu with the form that it means: that of a list, unless it asks for a record. */
export function pageOf(db: Db, address = ''): string {
  const { name, isRecord } = namedForm(address) ?? {}
  if (!name) return address
  const { list, record } = formsNamed(db, name)
  return address.replace(formAddress, (_, path: string) => path + (isRecord ? record : list))
}

/** The functions that phones offer. */
export function tilesOf(db: Db, tiles: Tile[] = companyOf(db).mobileMenu): Tile[] {
  return tiles.map(({ url, children, ...tile }) => ({
    ...tile,
    ...(url !== undefined && { url: pageOf(db, url) }),
    ...(children && { children: tilesOf(db, children) }),
  }))
}
