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
  const read = vi.spyOn(server.db.queries, 'read')
  for (const remoteAddress of ['203.0.113.9', '198.51.100.7'])
    await server.app.inject({
      method: 'POST',
      url: '/plat/sysrun_getvolistdata',
      headers: { 'content-type': 'application/x-www-form-urlencoded' },
      payload: 'typeid=order_list&formid=wall',
      remoteAddress,
    })
  expect(new Set(read.mock.calls.map(([{ address }]) => address)).size).toBe(2)
})
