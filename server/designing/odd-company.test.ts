/*
 * Drives one shared server through its operations, signed in as one user, and checks forms, data
 * sets and flow maps with unusual contents. Rows that saving would refuse, or that only set the
 * scene, are put into the database with addDataSet; the effects are then read through calls. The
 * server and its database live for the whole run of these tests, so what one test stores is still
 * there for the next.
 */
import { afterAll, expect, it } from 'vitest'
import type { FlowMap, NodeRecords } from '../../common/flow/map'
import type { DataSetDefinition } from '../../common/wire/data-set'
import { addDataSet, rereadForm } from '../rights/stored-forms'
import { startOddServer } from '../testing'

const server = startOddServer()
const { db } = server
afterAll(server.stop)

interface Answer<Result> {
  bsuc: boolean
  msg: string
  result: Result
}

/**
 * Signs in anew for each call. Result is a string unless told otherwise, because several
 * operations answer JSON text that the test parses itself.
 */
async function call<Result = string>(name: string, values: object): Promise<Answer<Result>> {
  const answer = await server.ask(name, values, server.signIn('ada'))
  return answer.json()
}

const formid = 'trip_cards'
const second: DataSetDefinition = {
  formid,
  id: '',
  cdscode: 'second',
  ctype: 'datamodel',
  cvoucherno: 'guide',
}

it('refuses what a form can have once', async () => {
  const save = async (ds: object) => (await call('sysrun_savedatacollection', { ds })).msg
  expect(await save(second)).toBe('只能存在一个数据模型')
  // Only the list code clashes here: the data set's own code, 'third', is not what the message is
  // about.
  const list = { formid: 'two_lists', id: '', cdscode: 'third', ctype: 'datalist' }
  expect(await save({ ...list, clistcode: 'Place_List' })).toBe('列表编号重复')
})

it('a form that was stored with two data models works with the first, and tells its designer', async () => {
  // Saving refuses a second data model, as the test above shows, so the row goes straight into the
  // database.
  addDataSet(db, second)
  rereadForm(db, formid)
  const sets = JSON.parse((await call('sysrun_formdata', { formid })).result) as { TargetCode: string }[]
  expect(sets.map(({ TargetCode }) => TargetCode)).toEqual(['trip'])
  const read = await call<{ data: { head: object[] } }>('sysrun_voucherdata', { formid, key: 'trip-1' })
  expect(read.result.data.head).toMatchObject([{ cno: 'T-202601001' }])

  const fields = JSON.parse((await call('design_datamodel', { formid })).result) as object
  expect(fields).toMatchObject({ list: [{ voucherno: 'trip' }], unused: ['second'] })
  const save = () => call('vue_savedesignmodel', { formid, formctl: { list: [] }, btnstatus: [] })
  // While the unused data model is there the design can't be saved, and the message names it.
  expect((await save()).msg).toContain('second')
  const stored = JSON.parse((await call('sysrun_getdatacollection', { formid })).result) as object[]
  // The data set added above is the last of the stored ones; once it is deleted, the same save
  // goes through.
  await call('sysrun_deldatacollection', { ds: stored.at(-1) ?? {} })
  expect(await save()).toMatchObject({ bsuc: true })
})

it('conditions offer what a drop-down has from a query that is called like lines', async () => {
  const csql = "select cno as code, name from vo_guide where cno = 'G1'"
  addDataSet(db, { formid, id: '', cdscode: 'costs', ctype: 'userdef', csql })
  const options = { bremote: 1, datasource: 'list:costs', valuename: 'code', labelname: 'name' }
  const list = [{ type: 'select', field: 'group', options }]
  await call('vue_savedesignmodel', { formid, formctl: { list }, btnstatus: [] })
  const asked = { vo: 'trip', field: 'group', held: '1' }
  // The answer is the bare array of options, without the bsuc and msg around it that other calls
  // have. The query gives one row, so the value to expect is G1.
  expect(await call('sysrun_getvofieldenum', asked)).toMatchObject([{ code: 'G1' }])
})

// Each row gives a model, a key, the node's template and the line expected. The template
// 单据编号:{ccode} yields the number and more of the record's text, without the label, whereas "No.
// {ccode}" is filled in as written and gives "No. 10".
it.each([
  ['place', 'place-11', '单据编号:{ccode}', '11 Łódź "Old, Town"'],
  ['place', 'place-10', 'No. {ccode}', 'No. 10'],
  // It has a field of that name, which is not its number.
  ['trip', 'trip-1', '单据编号:{ccode}', 'T-202601001 Spree, by boat'],
  ['trip', 'trip-1', '{ccode}', 'C1'],
])('a flow map lists a %s by its own number: %s %s', async (model, key, viewtmp, line) => {
  const node = { id: 'a', width: 1, height: 1, coordinate: [0, 0] as [number, number] }
  const meta = { prop: 'bill', id: 'm', viewtmp, data: { voucherno: model } }
  // The map has a single node, so the first result below belongs to it.
  const map: FlowMap = { width: 1, height: 1, origin: [0, 0], nodeList: [{ ...node, meta }], linkList: [] }
  await call('sysrun_newdesign', { kind: 'map', code: 'map', title: 'Map' })
  await call('sysrun_saveflowmap', { flowcode: 'map', data: map })
  const found = await call<NodeRecords[]>('sysrun_computeflowmap', { flowcode: 'map', vo: model, key })
  expect(found.result[0]?.viewdata).toEqual([{ key, data: line }])
})
