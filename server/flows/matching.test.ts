/*
 * Holds records against written flow conditions and checks whether they are met. Most cases share
 * one server whose records are changed once, before any test runs; two further tests start servers
 * of their own because they change records or forms. The path is the same throughout:
 * readFlowCondition parses the text, matcherOf binds a record with its values, and the function it
 * returns gives the answer.
 */
import { afterAll, expect, it, onTestFinished } from 'vitest'
import { findModel } from '../company/company'
import { storeFormFile } from '../setup/form-files'
import { startOddServer, startTestServer } from '../testing'
import { valuesOf } from './approvers'
import { readFlowCondition } from './conditions'
import { matcherOf } from './matching'

const server = startOddServer()
const { db } = server
afterAll(server.stop)
// These values are chosen for the cases below: no hours to compare with, an order that would be a
// pattern if its % counted, and a sort that is a part of "Berlin".
db.run(`update vo_trip set hours = null, "order" = 'S%t', sort = 'erl' where keyid = 'trip-1'`)
db.run(`update vo_trip set "order" = 'Berlin' where keyid = 'trip-10'`)
// With two codes in one field, "like '%0'" has to find the 10 although the whole text ends in 1.
db.run("update vo_guide set langs = '10,1' where keyid = 'guide-10'")

// Each row gives the condition, the expected answer, the reason for the test's title and, where it
// isn't trip-1, the record's key.
it.each([
  ["place like 'B%'", false, 'the code is shown, "Berlin" is its name'],
  ["place like '{place_name}%'", true, 'a name from the record stands for its code'],
  ["ctypecode like '%1%'", true, 'a choice that was picked'],
  ["ctypecode like '%1%'", false, 'another choice, whose code has it', 'trip-10'],
  ["CTYPECODE = 'Day, short'", true, 'fields are known in any case'],
  ["name like '{order}'", false, 'a value is no pattern'],
  ['cols > {hours}', false, 'nothing to compare with'],
  ['cols between {hours} and 9', false, 'nothing to begin with'],
  ['cols in ({hours}, 4)', true, 'the other value'],
  ['name > {group}', false, 'no text to compare with'],
  ["name like '{group}%'", false, 'no text to look for'],
  ['hours = {group} and cols != {hours}', true, 'empty, and filled'],
  ["group < 'M'", false, 'a missing text'],
  ["ctypecode like '1%'", true, 'a code below another one', 'trip-10'],
  ["langs = '11,1'", true, 'choices in another order', 'guide-1'],
  ["langs like '%0'", true, 'a part of a code that no form shows, among others', 'guide-10'],
  ["ctypecode = '10,1'", true, 'one of several, where there can be one'],
  ["ctypecode != '10,1'", false, 'none of several'],
  ["place like '%{sort}%'", true, 'a part of a name from the record'],
  ["place like '{order}%'", false, 'a name, whose code begins another one', 'trip-10'],
])('%s is %s: %s', (text, isMet, _, key = 'trip-1') => {
  // The model is what stands before the first hyphen: 'trip-10' gives trip.
  const model = findModel(db, key.replace(/-.*/, ''))
  const condition = readFlowCondition(text)
  const values = valuesOf(db, { model, key, person: 'ada', now: new Date() })
  const meets = matcherOf({ db, lookups: db, model, key, values })
  // The empty body stands for the record's head. If the text gave no condition, the list would be
  // empty and the answer true, so only rows that expect false would notice.
  expect(meets({ mode: 'all', tests: condition ? [{ body: '', condition }] : [] })).toBe(isMet)
})

it('finds names by the code beside them, also where people may enter others', () => {
  const demo = startTestServer()
  onTestFinished(demo.stop)
  const model = findModel(demo.db, 'order')
  const key = String(demo.db.one('select keyid from vo_order limit 1')?.keyid)
  demo.db.run("update vo_order set ccontact = '方晓彤' where keyid = ?", key)
  // No placeholder stands in this condition, so an empty map will do; one that did would be
  // refused.
  const meets = matcherOf({ db: demo.db, lookups: demo.db, model, key, values: new Map() })
  // The record holds a contact's name while the condition has the beginning of a code, so only a
  // lookup of the codes beside that name can meet it.
  const condition = readFlowCondition("ccontact like 'C0001%'")
  expect(meets({ mode: 'all', tests: condition ? [{ body: '', condition }] : [] })).toBe(true)
})

it('finds a salesperson by name among all people, also where customers bring theirs along', () => {
  const demo = startTestServer()
  onTestFinished(demo.stop)
  const refer = (field: string, refertype: string, referfield: string, retfield: string) => ({
    type: 'refer',
    field,
    options: { refertype, referfield, retfield, autorefer: 1 },
  })
  // In this form csales turns up twice: among the fields that come with a customer, and as a field
  // that refers to people. The name in the condition is to be found through the people.
  storeFormFile(demo.db, 'card', {
    title: '客户卡片',
    datasets: [{ kind: 'datamodel', code: 'customer', model: 'customer' }],
    design: {
      form: {},
      list: [
        refer('ctrade', 'customer', 'ccode,csales', 'ctrade,csales'),
        refer('csales', 'person', 'ccode,cname', 'csales,csalesname'),
      ],
    },
  })
  const model = findModel(demo.db, 'customer')
  const key = String(demo.db.one("select keyid from vo_customer where csales = 'sunyue'")?.keyid)
  const meets = matcherOf({ db: demo.db, lookups: demo.db, model, key, values: new Map() })
  const condition = readFlowCondition("csales = '孙悦'")
  expect(meets({ mode: 'all', tests: condition ? [{ body: '', condition }] : [] })).toBe(true)
})
