/*
 * Checks that closing a form also closes the other ways to its data: data sets, exports,
 * computations and references. Setup gives the forms about customers and products to designers,
 * then the same requests are sent as a clerk and as a designer. The forms are changed in memory,
 * which works because the server's own checks get the same objects from formsOf.
 */
import { afterAll, expect, it } from 'vitest'
import { demoCompany } from '../demo'
import { storeFormFile } from '../setup/form-files'
import { startTestServer } from '../testing'
import { formsOf } from './stored-forms'

const server = startTestServer()
const forms = formsOf(server.db)
const clerk = server.signIn('sunyue')
const designer = server.signIn('sheji')
afterAll(server.stop)

const datasets = [{ kind: 'userdef', code: 'customers' } as const]
storeFormFile(server.db, 'customer_chart', { title: '客户', datasets, design: { form: {}, list: [] } })
for (const form of forms.values()) if (/customer|product/.test(form.id)) form.rights = 'designer'

it.each<[string, Record<string, string>]>([
  ['sysrun_getjson', { mcode: 'customers' }],
  ['sysrun_userdefdata', { formid: 'customer_chart', dscode: 'customers' }],
  ['userdefexport', { rescode: 'customers' }],
  ['execrespone', { rescode: 'creditcheck', customer: 'C0001', amount: '1' }],
  ['docompute', { code: 'creditcheck', customer: 'C0001', amount: '1' }],
  ['sysrun_getreferdata', { typeid: 'customer' }],
  ['referdata', { reftype: 'customer' }],
  ['sysdesign_refercheck', { refertype: 'customer', field: 'ccode', val: 'C0001' }],
])('%s is closed with the forms of its subject', async (name, sent) => {
  expect((await server.ask(name, sent, clerk)).payload).toContain('权限')
  // The designer sends the same values and must get through, which shows that the clerk was
  // stopped by rights and not by a faulty request.
  expect((await server.ask(name, sent, designer)).json()).not.toMatchObject({ bsuc: false })
})

it('finds a data set in the named form alone', async () => {
  const ask = async (dscode: string) =>
    (await server.ask('sysrun_userdefdata', { formid: 'gallery', dscode }, clerk)).json<unknown>()
  // The data set "customers" does exist, but in customer_chart. Naming the gallery must not reach
  // it.
  expect(await ask('customers')).toMatchObject({ bsuc: false })
  expect(await ask('product_tree')).toMatchObject({ result: expect.arrayContaining([expect.anything()]) })
})

it('shows no columns of a closed reference beside the rows of a record', async () => {
  const key = server.db.one<{ headid: string }>('select headid from vb_order_lines')?.headid ?? ''
  const sent = { formid: 'order', key, bodyf: '{"order_lines":["cproduct$ccategory"]}' }
  // The record may arrive as JSON inside JSON, so each quotation mark may have a backslash before
  // it.
  const empty = /cproduct\$ccategory\\?":\\?"\\?"/
  expect((await server.ask('sysrun_voucherdata', sent, clerk)).payload).toMatch(empty)
  expect((await server.ask('sysrun_voucherdata', sent, designer)).payload).not.toMatch(empty)
})

it('the demo names rights, and only forms that exist', () => {
  for (const [code, { rights }] of [...demoCompany.actions, ...demoCompany.refers]) {
    // hasAccess takes a form that is gone for "admin", so a misspelt name would raise no error and
    // just shut out everybody else.
    expect(typeof rights === 'object' ? forms.get(rights.form) : rights, code).toBeDefined()
  }
  for (const { ccode, cform, crights } of server.db.all('select * from vo_json_definition')) {
    expect(cform ? forms.has(String(cform)) : crights, String(ccode)).toBeTruthy()
  }
})
