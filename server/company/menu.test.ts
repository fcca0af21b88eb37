/*
 * Runs mergeMenus and mergeTiles on small menus and compares the codes and ids that come out, and
 * their order, with those written by hand.
 */
import { expect, it } from 'vitest'
import type { MenuEntry } from './company'
import { mergeMenus, mergeTiles } from './menu'

const platform: MenuEntry[] = [
  {
    code: '5001',
    name: 'Platform',
    items: [
      { code: '500101', name: 'Tasks', page: '#/mywork' },
      { code: '02', name: 'Settings', page: '#/settings?mcode=02' },
    ],
  },
]
const pages = (entries: MenuEntry[]): string[] =>
  entries.flatMap(({ code, page, items = [] }) => [...(page ? [`${code} ${page}`] : []), ...pages(items)])

it('keeps the functions of the platform, whatever codes the company gives its own', () => {
  const items = ['01', '02', '500101', '0c', '03'].map((code) => ({ code, name: code, page: `#/${code}` }))
  const menu = mergeMenus([{ code: '5001', name: 'Yard', items }], platform)
  // The own 500101 opens another page than the platform's, so neither group replaces the other.
  // 5001 is taken, and its last digit 1 becomes the letter at place 1, counted from 0: 500b.
  expect(menu.map(({ code, name }) => `${code} ${name}`)).toEqual(['500b Yard', '5001 Platform'])
  expect(pages(menu)).toEqual([
    ...['own01 #/01', 'own02 #/02', 'own500101 #/500101', '0c #/0c', '03 #/03'],
    ...['500101 #/mywork', '02 #/settings?mcode=02'],
  ])
})

it('lets a group that offers functions of the platform take the place of its group', () => {
  const own = [{ code: '5001', name: 'Office', items: [{ code: '500101', name: 'To do', page: '#/mywork' }] }]
  // One shared function, 500101 with #/mywork, is enough to replace the whole group: Settings goes
  // with it.
  expect(mergeMenus(own, platform)).toEqual(own)
})

it('gives no tile of the company the id of another function', () => {
  const group = (id: string, ...tiles: [id: string, url: string][]) => ({
    ...{ id, text: id },
    children: tiles.map(([tile, url]) => ({ id: tile, text: tile, url })),
  })
  const own = [group('a', ['m1', 'boats'], ['1', 'trips']), group('b', ['1', 'trips'], ['1', 'places'])]
  // Leaves out the platform's group, which comes first. There m1 opens tasks, so boats gets a-m1;
  // trips keeps 1 in both groups, and places, which meets it, gets b-1.
  const [, ...tiles] = mergeTiles(own, [group('office', ['m1', 'tasks'])])
  expect(tiles.map(({ children }) => children?.map(({ id }) => id))).toEqual([
    ['a-m1', '1'],
    ['1', 'b-1'],
  ])
})
