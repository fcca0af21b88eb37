import type { MenuEntry, MobileEntry } from './company'
import { codesOf } from './staff'

/** What the main frame itself opens and shows under codes of its own. */
const frameCodes = [
  ...['01', '02', 'bootmenu', 'changpwd', 'chat', 'myinfo', 'sys_homepage'],
  ...['fav01', 'fav02', 'myfavorite'],
]

/**
 * The company's own functions, and behind them those that every company has. Clients know the latter by their codes, so
 * an own entry that meets one gets another code. An own group takes the place of one only when it offers its functions.
 */
export function mergeMenus(own: MenuEntry[], standard: MenuEntry[]): MenuEntry[] {
  const replaced = standard.filter((group) => own.some((entry) => offersFunctionsOf(entry, group)))
  const kept = standard.filter((group) => !replaced.includes(group))
  const platform = new Set(functionsIn(replaced))
  const taken = new Set([...codesOf(kept), ...frameCodes])
  const freeCode = freeCodes([...taken, ...codesOf(own)])
  const withFreeCodes = (entries: MenuEntry[], next: (code: string) => string): MenuEntry[] =>
    entries.map((entry) => ({
      ...entry,
      ...(taken.has(entry.code) && !platform.has(functionKey(entry)) && { code: freeCode(entry.code, next) }),
      ...(entry.items && { items: withFreeCodes(entry.items, ownCode) }),
    }))

  return [...withFreeCodes(own, nextGroupCode), ...kept]
}

/**
 * The functions that every company has on phones, and behind them its own. Phones keep favourites by the ids of tiles, so
 * an own one that meets another function gets the id of its group before its own. Groups keep theirs, by which pages ask
 * for them.
 */
export function mergeTiles(own: MobileEntry[], standard: MobileEntry[]): MobileEntry[] {
  const known = new Map(tilesIn(standard).map((tile) => [tile.id, functionOf(tile)]))
  const freeId = freeCodes([...known.keys(), ...tilesIn(own).map(({ id }) => id)])
  const withFreeIds = (tiles: MobileEntry[], group: string): MobileEntry[] =>
    tiles.map((tile) => {
      const opened = functionOf(tile)
      const isFree = (known.get(tile.id) ?? opened) === opened
      const id = isFree ? tile.id : freeId(tile.id, (code) => `${group}-${code}`)
      known.set(id, opened)
      return { ...tile, id, ...(tile.children && { children: withFreeIds(tile.children, group) }) }
    })
  return [
    ...standard,
    ...own.map((group) => ({ ...group, children: withFreeIds(group.children ?? [], group.id) })),
  ]
}

const functionOf = ({ url, funtype, funcode }: MobileEntry) => JSON.stringify([url, funtype, funcode])

const tilesIn = (groups: MobileEntry[]): MobileEntry[] =>
  groups.flatMap(({ children = [] }) => [...children, ...tilesIn(children)])

/** Gives the first code that is free, and takes it. */
function freeCodes(codes: string[]): (code: string, next: (code: string) => string) => string {
  const used = new Set(codes)
  return (code, next) => {
    let free = code
    while (used.has(free)) free = next(free)
    used.add(free)
    return free
  }
}

const functionKey = ({ code, page = '' }: MenuEntry) => `${code} ${page}`

const functionsIn = (entries: MenuEntry[]): string[] =>
  entries.flatMap((entry) => [...(entry.page ? [functionKey(entry)] : []), ...functionsIn(entry.items ?? [])])

function offersFunctionsOf(entry: MenuEntry, group: MenuEntry): boolean {
  const offered = new Set(functionsIn([entry]))
  return entry.code === group.code && functionsIn([group]).some((key) => offered.has(key))
}

/** The same whatever other entries there are: people's favourites and start pages go by it. */
const ownCode = (code: string): string => `own${code}`

/**
 * Groups keep to 4 characters: for a digit its letter, with which no code of the platform ends, and then those behind it.
 */
function nextGroupCode(code: string): string {
  const last = code.slice(-1)
  const place = /\d/.test(last) ? Number(last) : letters.indexOf(last) + 1
  return code.slice(0, -1) + letters.charAt(place % letters.length)
}

const letters = 'abcdefghijklmnopqrstuvwxyz'
