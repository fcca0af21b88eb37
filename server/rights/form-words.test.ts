/*
 * Checks whose words stand for a code in a drop-down, by asking the server as a page would. Each
 * test stores its own forms over orders, then either saves an order and reads its printed sheet,
 * or has rows checked for an import. The forms share one database with those of the other tests,
 * so each is taken out again when its test ends; otherwise its choices would speak for the next
 * one's orders.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, expect, onTestFinished, test } from 'vitest'
import { storeFormFile, type DataSet, type FormFile } from '../setup/form-files'
import { startTestServer } from '../testing'
import { rereadForm } from './stored-forms'

const server = startTestServer()
afterAll(server.stop)
const headers = server.signIn('chenhai')
const ask = async <Reply>(name: string, values: Record<string, string>) =>
  (await server.ask(name, values, headers)).json<Reply>()

/** A form over orders with a drop-down for 送货地址. */
function form(id: string, options: object, { stopuse = 0, required = 0, sets = [] as DataSet[] } = {}) {
  const control = { type: 'select', key: 'a1', name: 'a1', field: 'caddress', title: '送货地址' }
  const datasets = [{ kind: 'datamodel', code: 'order', model: 'order' }, ...sets]
  const design = { form: { stopuse }, list: [{ ...control, options: { ...options, required } }] }
  storeFormFile(server.db, id, { title: id, datasets, design } as unknown as FormFile)
  // The rows go before the form is read again, which would otherwise find its data sets still
  // there.
  onTestFinished(() => {
    server.db.run('delete from form_data_sets where form = ?', id)
    rereadForm(server.db, id)
  })
}
/**
 * Codes count from 1: written('年假', '病假') makes '2' stand for 病假.
 */
const written = (...names: string[]) => ({
  options: names.map((label, at) => ({ value: String(at + 1), label })),
})
/**
 * `found` and the two column names must match the code and the columns of `query` below.
 */
const queried = { bremote: 1, datasource: 'found', valuename: 'code', labelname: 'name' }
/** The parameter of the query has a value to begin with. */
const query = (rows: string, city: string): DataSet => ({
  kind: 'userdef',
  code: 'found',
  sql: [`select code, name from (${rows}) where city = {city}`],
  params: { city },
})

/** What the printed sheet of an order says for 送货地址, which was saved in this form. */
async function printed(formid: string, caddress: string) {
  const { result } = await ask<{ result: { KeyID: string } }>('sysrun_savevodata', {
    vo: 'order',
    formid,
    editkey: randomUUID(),
    attempt: '1',
    head: JSON.stringify({ ddate: '2026/03/02', ccustomer: 'C0001', ccity: '北京', caddress }),
    body: '{"order_lines":[{"cproduct":"P0101","iquantity":1}]}',
    bodydel: '{}',
  })
  // The sheet is asked for by `listkey`, so the record's key has to be stored under it first.
  await ask('sysrun_saveprintvoucherkey', { listkey: 'p', printkey: result.KeyID, formid })
  const url = '/plat/doprint?type=voucher&vo=order&listkey=p&cellid=portrait'
  const { payload } = await server.app.inject({ url, headers })
  // Gives undefined when the sheet lacks the field, so that a missing line fails the comparison
  // too.
  return /送货地址<\/dt><dd[^>]*>(.*?)<\/dd>/.exec(payload)?.[1]?.replace(/<[^>]*>/g, '')
}

interface Checked {
  result: { caddress: string; cerror_msg: string }[]
  remarks: { unnamed: string[] }
}

/** What an import makes of orders with these addresses. */
function checked(addresses: string[], formid = '') {
  const line = { 'order_lines.cproduct': 'P0101', 'order_lines.iquantity': 1 }
  const rows = addresses.map((caddress, at) => ({
    link_id: String(at),
    ccustomer: 'C0001',
    caddress,
    ...line,
  }))
  return ask<Checked>('uploadimportdatacheck', { vo: 'order', formid, data: JSON.stringify(rows) })
}

test('a choice has the name of the form in which its record is open', async () => {
  form('leave', written('年假', '病假'))
  form('purchase', written('办公用品', '设备'))
  // Both orders hold the code '2'; only the form in which each was saved tells the names apart.
  expect([await printed('leave', '2'), await printed('purchase', '2')]).toEqual(['病假', '设备'])
})

test('an import follows the form in which somebody does it, and no suspended one', async () => {
  // Suspended but demanding the field: if it counted, the imports below without a form of their
  // own would report the empty address.
  form('old', { ...written('大箱', '小箱') }, { stopuse: 1, required: 1 })
  form('new', written('整托', '整箱'), { required: 1 })
  const faults = async (formid?: string) => (await checked([''], formid)).result.map((row) => row.cerror_msg)
  expect(await faults('new')).toEqual(['“送货地址”不能为空'])
  // The form of orders doesn't demand it.
  expect([await faults('order'), await faults()]).toEqual([[''], ['']])
})

test('a choice that depends on another field is named by nobody who does not know that', async () => {
  // The code '1' means two shops, depending on the city. The query begins with 上海 while `printed`
  // saves an order in 北京, so a name looked up with the initial value would be that of the wrong
  // shop; the bare code is expected instead.
  const shops = `select '1' as code, '上海一店' as name, '上海' as city union all select '1', '北京一店', '北京'`
  form('shops', queried, { sets: [query(shops, '上海')] })
  expect(await printed('shops', '1')).toBe('1')
  const { result, remarks } = await checked(['上海一店', '北京一店'], 'shops')
  expect(result.map(({ caddress }) => caddress)).toEqual(['上海一店', '北京一店'])
  // The names stay as they were typed, and the remark gives the title of the field whose names
  // could not be turned into codes.
  expect(remarks.unnamed).toEqual(['送货地址'])
})
