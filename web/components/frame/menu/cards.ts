import type { MenuNode } from '@common/wire/frame'

/** A module's cards: its groups, and before them one with the functions that stand outside of any. */
export function cardsOf(menu: readonly MenuNode[], moduleCode: string, newCode: () => string): MenuNode[] {
  const module = moduleCode ? menu.find(({ ccode }) => ccode === moduleCode) : undefined
  const children = module?.items ?? []
  const groups = children.filter(({ items }) => items?.length)
  const functions = children.filter(({ items }) => !items?.length)
  const cards = functions.length
    ? [{ ccode: newCode(), cname: '默认', bfav: '0', items: functions }, ...groups]
    : groups
  const [only, ...others] = cards
  return only && !others.length ? [{ ...only, cname: module?.cname ?? '' }] : cards
}
