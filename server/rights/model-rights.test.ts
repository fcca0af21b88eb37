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
const datasets = [{ kind: 'datalist', code: 'lines', list: 'order_line_list' } as const]
storeFormFile(server.db, 'everybody', { title: '客户', datasets, design: { form: {}, list: [] } })
// Changes the demo company's own model objects in memory, so every test below sees both models
// closed to the clerk and open to the designer. A code that is missing from the map would be
// passed over silently.
for (const code of ['customer', 'order']) Object.assign(models.get(code) ?? {}, { rights: 'designer' })

it.each<[string, Record<string, string>]>([
  ['sysrun_getvolistdata', { typeid: 'customer_list' }],
  ['sysrun_getreferdata', { typeid: 'customer' }],
  ['referdata', { reftype: 'customer' }],
  ['sysdesign_refercheck', { refertype: 'customer', field: 'ccode', val: 'C0001' }],
  // By a query of its own.
  ['sysrun_getvolistdata', { typeid: 'order_line_list' }],
])('%s shows no records of a model that is closed to the user', async (name, sent) => {
  // A refusal comes as an ordinary answer with bsuc false. Matching the message tells a lack of
  // rights from other failures.
  const refusal = (await server.ask(name, sent, clerk)).json<{ bsuc: boolean; msg: string }>()
  expect(refusal).toMatchObject({ bsuc: false, msg: expect.stringMatching(/权限/) as string })
  // The same request must give the designer records, which shows that the clerk was refused for
  // who asks and not for what was sent.
  expect((await server.ask(name, sent, designer)).payload).toContain('C00')
})

it('a reference with rights of its own lets others pick from such records', async () => {
  const customers = refers.get('customer')
  const { rights } = customers ?? {}
  Object.assign(customers ?? {}, { rights: 'user' })
  expect((await server.ask('sysrun_getreferdata', { typeid: 'customer' }, clerk)).payload).toContain('C0001')
  // The tests share this reference, so it gets back the rights it had, even if these were
  // undefined.
  Object.assign(customers ?? {}, { rights })
})

it('designers write queries over what is open to themselves', async () => {
  // From here on the designer may use customer but no longer order, which gives the queries below
  // one model of each kind.
  Object.assign(models.get('order') ?? {}, { rights: 'admin' })
  // The query doubles as the data set's code, so each call saves a different one. An empty message
  // means that it was accepted.
  const save = async (csql: string) => {
    const ds = { formid: 'everybody', cdscode: csql, ctype: 'userdef', csql, cparams: '{}' }
    return (await server.ask('sysrun_savedatacollection', { ds: JSON.stringify(ds) }, designer)).json<{
      msg: string
    }>().msg
  }
  expect(await save('select ccode from VO_Order')).toContain('[order]')
  expect(await save('select ccode from vo_customer')).toBe('')
  // Here a single column is refused by name, while the next query reads the same table through
  // another column and passes.
  expect(await save('select memo from flow_tasks')).toContain('[flow_tasks.memo]')
  expect(await save('select count(*) from flow_tasks where ready = 1')).toBe('')

  // Asks for a query's columns without saving it, and returns the raw text because a refusal and a
  // list of columns differ in shape.
  const columns = async (sql: string) => {
    const data = JSON.stringify({ id: 'a', name: 'sqlin', conncode: 'company', sql })
    return (await server.ask('datacore_schema', { data }, designer)).payload
  }
  expect(await columns('select ccode from vo_order')).toContain('[order]')
  expect(await columns('select ccode from vo_customer')).toContain('"cfieldname":"ccode"')
})
