/*
 * Checks how a module's children are split into cards, each written as its name and the codes of
 * its functions.
 */
import { expect, test } from 'vitest'
import type { MenuNode } from '@common/wire/frame'
import { cardsOf } from './cards'

const one = (ccode: string): MenuNode => ({ ccode, cname: ccode, cpage: '#/' + ccode, items: [] })
const group = (ccode: string, ...items: MenuNode[]): MenuNode => ({ ccode, cname: ccode, items })

// A single card takes the module's name, whatever it was called before. With both kinds the loose
// functions come first, although the group precedes them in the menu.
test.each<[what: string, children: MenuNode[], cards: string[]]>([
  ['functions alone', [one('a'), one('b')], ['module: a b']],
  ['one group', [group('g', one('a'))], ['module: a']],
  ['two groups', [group('g', one('a')), group('h', one('b'))], ['g: a', 'h: b']],
  ['both', [group('g', one('a')), one('b')], ['默认: b', 'g: a']],
  ['nothing', [], []],
])('the cards of a module with %s', (_, children, cards) => {
  const menu = [one('other'), group('module', ...children)]
  const found = cardsOf(menu, 'module', () => 'new')
  expect(
    found.map(({ cname, items = [] }) => `${cname}: ${items.map(({ ccode }) => ccode).join(' ')}`),
  ).toEqual(cards)
  // An empty code picks no module, so there are no cards.
  expect(cardsOf(menu, '', () => 'new')).toEqual([])
})
