/** A model that is closed to some later, while everybody's pages still show its records. */
import { afterAll, expect, it } from 'vitest'
import { demoCompany } from '../demo'
import { storeFormFile } from '../setup/form-files'
import { startTestServer } from '../testing'

const server = startTestServer()
const clerk = server.signIn('sunyue')
const designer = server.signIn('sheji')
afterAll(server.stop)

const { models, refers } = demoCompany
const sql = ['select ccode from vo_customer']
const datasets = [{ kind: 'userdef', code: 'own', sql } as const]
storeFormFile(server.db, 'everybody', { title: '客户', datasets, design: { form: {}, list: [] } })
Object.assign(models.get('customer') ?? {}, { rights: 'designer' })

it.each<[string, Record<string, string>]>([
  ['sysrun_getvolistdata', { typeid: 'customer_list' }],
  ['sysrun_getreferdata', { typeid: 'customer' }],
  ['referdata', { reftype: 'customer' }],
  ['sysdesign_refercheck', { refertype: 'customer', field: 'ccode', val: 'C0001' }],
  ['sysrun_userdefdata', { formid: 'everybody', dscode: 'own' }],
  ['sysrun_getjson', { mcode: 'customers' }],
])('%s shows no records of a model that is closed to the user', async (name, sent) => {
  const refusal = (await server.ask(name, sent, clerk)).json<{ bsuc: boolean; msg: string }>()
  expect(refusal).toMatchObject({ bsuc: false, msg: expect.stringMatching(/权限|vo_customer/) as string })
  expect((await server.ask(name, sent, designer)).payload).toContain('C0001')
})

it('a reference with rights of its own lets others pick from such records', async () => {
  const customers = refers.get('customer')
  const { rights } = customers ?? {}
  Object.assign(customers ?? {}, { rights: 'user' })
  expect((await server.ask('sysrun_getreferdata', { typeid: 'customer' }, clerk)).payload).toContain('C0001')
  Object.assign(customers ?? {}, { rights })
})
