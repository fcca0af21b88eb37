/** What companies write into their two menus. */
import { expect, it, onTestFinished } from 'vitest'
import type { Tile } from '../../common/wire/frame'
import type { User } from '../core/operation'
import { newFolder } from '../setup/company-testing'
import { slipsIn } from '../setup/slips'
import { tilesFor } from './menu-pages'

const text = { name: 'ccode', title: 'Code', type: 'text' }
/**
 * The model of wages asks for the right admin, while its list states no right of its own. What
 * stays closed to a plain user below hangs on the model behind the list.
 */
const files = {
  'models/boat.json': { title: 'Boat', key: 'ccode', fields: [text] },
  'models/wage.json': { title: 'Wage', key: 'ccode', fields: [text], rights: 'admin' },
  'lists/boats.json': { title: 'Boats', model: 'boat' },
  'lists/wages.json': { title: 'Wages', model: 'wage' },
  'portals/harbour.json': { title: 'Harbour', design: { form: {}, list: [] } },
  'company/people.json': [{ code: 'ida', name: 'Ida' }],
}

/**
 * The menus are spread last, so a test may also replace a shared file by giving its path again.
 * Every call gets a folder and a database of its own, closed when the calling test ends.
 */
async function startWith(menus: Record<string, unknown>) {
  const { write, restart } = newFolder()
  write({ ...files, ...menus })
  const db = await restart()
  onTestFinished(() => {
    db.close()
  })
  // A tile comes before what it holds: pay with more inside, and paid inside that, gives pay,
  // more, paid.
  const namesIn = (tiles: Tile[]): string[] =>
    tiles.flatMap((tile) => [tile.id, ...namesIn(tile.children ?? [])])
  // The rights are handed in directly, not looked up for ida. The first tile is cut off, so that
  // index 0 is the first group that a test has written.
  const phoneOf = (...rights: User['rights']) =>
    tilesFor({ db, user: { code: 'ida', name: 'Ida', company: '', rights } }).slice(1)
  return { db, phoneOf, seenBy: (...rights: User['rights']) => namesIn(phoneOf(...rights)) }
}

const boats = ['#/show?formid=boats', '/zolva/go.htm#/show?formid=boats'] as const
/** It may have pages of the same names. */
const elsewhere = 'https://other.test/zolva/go.htm#/show?formid=wages'

// Without a fourth text, nothing may be reported. The harbour moves from show to pshow because
// portals have a page of their own. The picture has no route and only gains a slash for phones.
// Addresses that lead nowhere keep their words and are reported.
it.each<[written: string, desk: string, phone: string, says?: string]>([
  ['#/show?formid=boats', ...boats],
  ['/zolva/go.htm#/show?formid=boats', ...boats],
  ['zolva/go.htm#/show?formid=boats', ...boats],
  ['show?formid=boats', ...boats],
  ['#/pshow?formid=boats', ...boats],
  ['#/mywork?type=tz', '#/mywork?type=tz', '/zolva/go.htm#/mywork?type=tz'],
  ['#/show?formid=harbour', '#/pshow?formid=harbour', '/zolva/go.htm#/pshow?formid=harbour'],
  ['upload/b1.jpg', 'upload/b1.jpg', '/upload/b1.jpg'],
  [elsewhere, elsewhere, elsewhere],
  ['#/show?formid=boots', '#/show?formid=boots', '/zolva/go.htm#/show?formid=boots', 'the form "boots"'],
  ['#/shwo?formid=boats', '#/shwo?formid=boats', '/zolva/go.htm#/shwo?formid=boats', 'is no page'],
  ['#/show?id=boats', '#/show?id=boats', '/zolva/go.htm#/show?id=boats', 'is no page'],
  ['boats', 'boats', '/boats', 'is no page'],
])('both menus read %s alike', async (written, desk, phone, says) => {
  const { db, phoneOf } = await startWith({
    'company/menu.json': [{ code: '1001', name: 'G', items: [{ code: 'a', name: 'A', page: written }] }],
    'company/mobile-menu.json': [{ id: 'g', text: 'G', children: [{ id: 'a', text: 'A', url: written }] }],
  })
  // The desk's address is already resolved in its table after the start, whereas tilesFor resolves
  // the phone's when asked.
  expect(db.one("select page from menu where code = 'a'")).toEqual({ page: desk })
  expect(phoneOf('user')[0]?.children).toMatchObject([{ url: phone }])
  // The list has a stored form just where the menu's address comes out as its page.
  expect(db.one("select 1 from forms where id = 'boats'") !== undefined).toBe(desk === boats[0])
  const slips = slipsIn(db).join('\n')
  if (!says) return expect(slips).toBe('')
  expect(slips).toContain(says)
  // Both entries are called A, so each file must be named with its own slip.
  for (const file of ['menu', 'mobile-menu']) expect(slips).toContain(`"A" in company/${file}.json`)
})

it('phones list what their user may open, and no group without it', async () => {
  const tile = (id: string, more: object = {}) => ({ id, text: id, url: boats[0], ...more })
  const wages = tile('wages', { url: '#/show?formid=wages' })
  const designed = (id: string) => tile(id, { url: `#/show?formid=${id}` })
  // The design is empty, so whether a form shows anything depends on its datasets alone.
  const form = (...datasets: object[]) => ({ title: 'Pay', datasets, design: { form: {}, list: [] } })
  const list = { kind: 'datalist', code: 'l', list: 'wages' }
  // The form fleet has one list that a plain user may read, payroll and payslip have none. The
  // page news holds the same closed list as payroll, but pshow isn't checked for contents. The
  // tile more leads to boats, yet counts as a group and closes with paid.
  const { seenBy } = await startWith({
    'forms/payroll.json': form(list),
    'forms/payslip.json': form({ kind: 'datamodel', code: 'm', model: 'wage' }),
    'forms/fleet.json': form(list, { ...list, code: 'b', list: 'boats' }),
    'portals/news.json': form(list),
    'company/mobile-menu.json': [
      { id: 'all', text: 'All', children: [tile('boats'), wages, tile('drafts', { rights: 'designer' })] },
      { id: 'own', text: 'Own', children: ['payroll', 'payslip', 'fleet'].map(designed) },
      { id: 'home', text: 'Home', children: [tile('news', { url: '#/pshow?formid=news' })] },
      { id: 'pay', text: 'Pay', children: [tile('more', { children: [{ ...wages, id: 'paid' }] })] },
      { id: 'plans', text: 'Plans', rights: 'designer', children: [tile('plan')] },
    ],
  })
  expect(seenBy('user')).toEqual(['all', 'boats', 'own', 'fleet', 'home', 'news'])
  // A designer gains drafts and the group plans, but no wages: those ask for admin.
  expect(seenBy('user', 'designer')).toEqual([
    'all',
    'boats',
    'drafts',
    'own',
    'fleet',
    'home',
    'news',
    'plans',
    'plan',
  ])
  // The right admin also opens what asks for designer, so nothing is left out here.
  expect(seenBy('user', 'admin')).toEqual([
    'all',
    'boats',
    'wages',
    'drafts',
    'own',
    'payroll',
    'payslip',
    'fleet',
    'home',
    'news',
    'pay',
    'more',
    'paid',
    'plans',
    'plan',
  ])
})
