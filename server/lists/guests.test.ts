/*
 * Asks for a list as visitors without a session, through a page stored with open rights. Both
 * tests store their page as 'wall' on the one server that the file shares, and each brings the
 * design it needs. The first looks at what reaches the database reads, the second at which
 * pictures can be fetched by address.
 */
import { afterAll, expect, it, vi } from 'vitest'
import { storeFormFile } from '../setup/form-files'
import { startTestServer } from '../testing'

const server = startTestServer()
afterAll(server.stop)

it('counts each visitor of an open page as a person of their own', async () => {
  const datasets = [{ kind: 'datalist', code: 'own', list: 'order_list' } as const]
  const table = { type: 'tableview', datasource: 'order_list', cols: [{ field: 'ccode' }] }
  const design = { form: {}, list: [table] }
  storeFormFile(server.db, 'wall', { title: '墙', rights: 'open', datasets, design })
  // The spy lets the reads go through and only records their arguments.
  const read = vi.spyOn(server.db.queries, 'read')
  for (const remoteAddress of ['203.0.113.9', '198.51.100.7'])
    await server.app.inject({
      method: 'POST',
      url: '/plat/sysrun_getvolistdata',
      headers: { 'content-type': 'application/x-www-form-urlencoded' },
      payload: 'typeid=order_list&formid=wall',
      remoteAddress,
    })
  // If visitors shared one identity, both requests would carry the same address and the set would
  // hold one entry.
  expect(new Set(read.mock.calls.map(([{ address }]) => address)).size).toBe(2)
})

it('shows visitors of an open page the pictures of its columns and rows alone', async () => {
  const table = { type: 'tableview', datasource: 'order_list', cols: [{ field: 'cmemo' }] }
  storeFormFile(server.db, 'wall', { title: '墙', rights: 'open', design: { form: {}, list: [table] } })
  const ds = { formid: 'wall', id: '', cdscode: 'own', ctype: 'datalist', clistcode: 'order_list' }
  // This condition limits the page's own dataset to one of the two orders inserted below.
  const limited = { ds: { ...ds, clocksql: "ccode = 'shown'" } }
  expect(
    (await server.ask('sysrun_savedatacollection', limited, server.signIn('sheji'))).json(),
  ).toMatchObject({ bsuc: true })
  for (const key of ['shown', 'other'])
    server.db.run(
      `insert into vo_order (keyid, ccode, cmemo, caddress) select ?, ?, text, text
       from (select 'data:image/png;base64,' || printf('%.2000000c', 'A') as text)`,
      key,
      key,
    )
  const ask = (address: string) => server.app.inject(address)
  const answer = await ask('/plat/sysrun_getvolistdata?typeid=order_list&formid=wall')
  const { data } = answer.json<{ data: Record<string, string>[] }>()
  const [{ cmemo = '' } = {}] = data
  // The list answers with an address in place of the long text. Swapping the column gives one that
  // the page does not show, swapping the key gives a row outside its condition, and both must be
  // refused.
  const addresses = [cmemo, cmemo.replace('cmemo', 'caddress'), cmemo.replace('shown', 'other')]
  const answers = await Promise.all(addresses.map(ask))
  expect([data.length, ...answers.map(({ statusCode }) => statusCode)]).toEqual([1, 200, 400, 400])
})
