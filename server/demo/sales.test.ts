/*
 * Checks on one test server, over the demo data, that sales figures count the right orders, that
 * sellers go by their present names and that stock matches its movements. The tests share the
 * database and nothing is undone between them: the orders that the first one adds are still there
 * for the second.
 */
import { afterAll, expect, it } from 'vitest'
import { demoFolder } from './files'
import { startTestServer } from '../testing'

const server = startTestServer()
afterAll(server.stop)

/** What each query over orders shows on the boards and screens as they open. */
async function figures(): Promise<Record<string, unknown>> {
  const shown: Record<string, unknown> = {}
  for (const file of ['portals', 'screens'].flatMap((folder) => demoFolder.filesIn(folder))) {
    const { datasets } = demoFolder.read<{ datasets: { code: string; sql?: string[] }[] }>(file)
    for (const { code, sql } of datasets) {
      if (!sql?.join().includes('vo_order')) continue
      const formid = file.replace(/.*\/|\.json$/g, '')
      const reply = await server.ask('sysrun_userdefdata', { formid, dscode: code }, server.signIn('chenhai'))
      shown[`${formid}.${code}`] = reply.json()
    }
  }
  return shown
}

it('counts as sold and owed, on all boards, what has been approved and has come to its day', async () => {
  const before = await figures()
  expect(Object.keys(before).length).toBeGreaterThan(15)
  // The date is an SQL expression and so goes into the statement's text, while the state and the
  // key are bound. The huge amount makes the order stand out in figures that count it.
  const add = (cstate: string, ddate: string) => {
    const keyid = `${cstate} ${ddate}`
    server.db.run(
      `insert into vo_order (keyid, ccode, cstate, ddate, ccustomer, ccustomername, ccity, csales, csalesname, itotal)
       values (?, ?, ?, ${ddate}, 'new', 'new', 'new', 'new', 'new', 1e9)`,
      keyid,
      keyid,
      cstate,
    )
    server.db.run(
      'insert into vb_order_lines (headid, cproduct, iamount) select ?, ccode, 1e9 from vo_product limit 1',
      keyid,
    )
  }
  const today = "date('now', 'localtime')"
  // These lack only the approval, and the next one only its day, so each condition is tested by
  // itself.
  for (const state of ['', '提交', '审批中', '驳回', '退回']) add(state, today)
  add('通过', `date(${today}, '+1 day')`)
  expect(await figures()).toEqual(before)

  add('通过', today)
  const after = await figures()
  const same = Object.keys(before).filter(
    (name) => JSON.stringify(after[name]) === JSON.stringify(before[name]),
  )
  // A customer without a name in the query's parameters has bought nothing.
  expect(same).toEqual(['business_screen.customer'])
})

it('names each seller once, as they are called now', async () => {
  server.db.run(`update vo_order set csalesname = '孙悦然', cstate = '通过', ddate = date('now', 'localtime')
    where ccode = (select max(ccode) from vo_order where csales = 'sunyue')`)
  const shown = await figures()
  for (const name of ['sales_board.sellers', 'sales_board.people', 'business_screen.people']) {
    // The shorter name begins the longer one, so it is searched with the closing quote, which
    // finds it only where it ends the value.
    const text = JSON.stringify(shown[name])
    expect([name, text.includes('孙悦然'), text.includes('孙悦"')]).toEqual([name, true, false])
  }
})

it('has in stock what its movements add up to', () => {
  const differing = `select p.ccode from vo_product p left join stock_moves on cproduct = p.ccode
    group by 1 having istock <> sum(iquantity)`
  // The running sum in order of `keyid` is the stock after each movement. A minimum of exactly 0
  // means that it never falls below zero, yet does get there.
  const lowest = `select min(stock) as stock from (
    select sum(iquantity) over (partition by cproduct order by keyid) as stock from stock_moves)`
  expect([server.db.all(differing), server.db.one(lowest)]).toEqual([[], { stock: 0 }])
})
