/*
 * Sends requests to a test server, and calls `referRows` directly, to pin down which rows a
 * reference gives back. The tests share one server and its database, which two updates prepare
 * beforehand, so a test that changes rows has to restore them. Requests go through `ask` as one
 * signed-in user.
 */
import { afterAll, expect, it, onTestFinished } from 'vitest'
import { startTestServer } from '../testing'
import { referRows } from './refers'

const server = startTestServer()
const salesman = server.signIn('lina')
const { encode } = server.cipher
afterAll(server.stop)

// The lookup gives nothing for C0002 from here on, while `referRows` still finds it.
server.db.run("update vo_customer set bactive = 0 where ccode = 'C0002'")
server.db.run("update vo_customer set cname = 'ABC（HK）' where ccode = 'C0003'")

async function ask<Reply>(name: string, asked: Record<string, string>): Promise<Reply> {
  return JSON.parse((await server.ask(name, asked, salesman)).payload) as Reply
}

it('offers rows under all conditions at once', async () => {
  // `treewhere` is encoded twice because the operation decodes it twice; `where` is decoded once,
  // and `treefilter` goes as plain text.
  const { result } = await ask<{ result: string }>('sysrun_getreferdata', {
    typeid: 'customer',
    limit: '3',
    where: encode(`clevel = 'A'`),
    treewhere: encode(encode(`ccity = '云砚市'`)),
    treefilter: 'icredit > 0',
    cvalue: 'C00',
  })
  const { data, totalCount } = JSON.parse(result) as { data: unknown[]; totalCount: number }
  const all = server.db.all(
    "select 1 from vo_customer where bactive and clevel = 'A' and ccity = '云砚市' and icredit > 0 and ccode like 'C00%'",
  )
  // The limit of 3 cuts `data` alone; `totalCount` still counts every match.
  expect([data.length, totalCount]).toEqual([Math.min(3, all.length), all.length])
  expect(data[0]).toMatchObject({ ccode: 'C0001' })
})

it('looks through all texts, and through the amounts that its window shows', async () => {
  const total = async (cvalue: string, searchfields: string) => {
    const { result } = await ask<{ result: string }>('sysrun_getreferdata', {
      typeid: 'customer',
      cvalue,
      searchfields,
    })
    return (JSON.parse(result) as { totalCount: number }).totalCount
  }
  expect(await total('50,000', 'cname,icredit')).toBeGreaterThan(0)
  expect(await total('50,000', 'cname')).toBe(0)
  // The code is searched although `searchfields` names only the amount.
  expect(await total('c0001', 'icredit')).toBe(1)
})

it.each([
  ['customer', 'ccode', 'C0001', '', ['C0001']],
  ['customer', 'ccode', ' c0001', '', ['C0001']],
  ['customer', 'ccode', 'Ｃ０００１', '', ['C0001']],
  ['customer', 'ccode', `C0001' or '1' = '1`, '', []],
  ['customer', 'ccode', 'C0001', `clevel = 'B'`, []],
  ['customer', 'ccode', 'C0002', '', []],
  ['customer', '', 'C0001', '', []],
  ['customer', 'icredit', '', '', []],
  ['customer', 'cname', 'abc（hk）', '', ['C0003']],
  ['department', 'cname', '采购部', '', ['0103']],
  ['person', 'ccode', 'lina', '', ['lina']],
])('finds %s %s %s', async (refertype, field, val, con, codes) => {
  // `con` holds in each attempt of the lookup, so C0001 under `clevel = 'B'` stays unfound even by
  // the looser match. An empty `field` or `val` gives an empty list at once.
  const { result } = await ask<{ result: { ccode: string }[] }>('sysdesign_refercheck', {
    refertype,
    field,
    val,
    con,
  })
  expect(result.map((row) => row.ccode)).toEqual(codes)
})

it('takes the very code before one that differs in its letters alone', async () => {
  server.db.run("update vo_product set ccode = 'p0101' where ccode = 'P0102'")
  // Runs even when an expectation fails, so later tests find P0102 again.
  onTestFinished(() => void server.db.run("update vo_product set ccode = 'P0102' where ccode = 'p0101'"))
  const { result } = await ask<{ result: { ccode: string }[] }>('sysdesign_refercheck', {
    refertype: 'product',
    field: 'ccode',
    val: 'p0101',
  })
  // A hit of the exact comparison keeps the looser one from running.
  expect(result.map(({ ccode }) => ccode)).toEqual(['p0101'])
})

it('finds rows that records name, also when they are no longer offered', () => {
  const user = { code: 'lina', name: '', rights: [], company: '' }
  const rows = referRows({ db: server.db, user }, 'customer', 'ccode', {
    values: ['C0001', 'C0002', 'none'],
    shown: ['cname'],
  })
  // A value without a row, here 'none', gets no entry.
  expect([...rows.keys()]).toEqual(['C0001', 'C0002'])
  expect(rows.get('C0001')?.cname).toContain('云砚市')
})
