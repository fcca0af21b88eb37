/*
 * Checks whom a node asks, by running `valuesOf` and `approversOf` against one database that all
 * tests here share. The script below arranges the departments before any test runs, and the table
 * of cases only reads them. The last test changes a record and closes D1 for good, so a test added
 * after it starts from that state.
 */
import { afterAll, expect, it } from 'vitest'
import { findModel } from '../company/company'
import { startOddServer } from '../testing'
import { approversOf, valuesOf } from './approvers'
import type { NodeSettings } from './flow'

const server = startOddServer()
const { db } = server
afterAll(server.stop)
// Ada heads two departments, one above the other, and Bo the one above them. The warehouse, where Dee and Eve work, has no
// head. Eve is in charge of the sales.
db.script(`
  update departments set head = 'ada' where code in ('D2', 'D3');
  update departments set head = 'bo' where code = 'D1';
  update people set department = 'D3' where code = 'ada';
  update people set department = 'D1' where code = 'bo';
  update people set department = 'D10' where code = 'dee';
  insert into people (code, name, department, password) values ('eve', 'Eve', 'D10', '');
  update departments set leader = 'eve' where code = 'D1';
  update vo_trip set "group" = 'ada,ulf', sort = '' where keyid = 'trip-1'`)

/**
 * `head` asks for the first superior, whereas `described`, with the level -1, asks for the first
 * one whose departments meet the condition.
 */
const head = { pertype: '4', depzg: 1 } as const
const described = { pertype: '4', depzg: '-1', depzgcond: "cdepcode = 'D2'" } as const
const search = (cond: string): NodeSettings => ({ pertype: '6', cond })

/**
 * `meets` accepts everything, so no case here depends on the conditions of single entries.
 */
function ask(key: string, person: string, data: NodeSettings): string[][] {
  const values = valuesOf(db, { model: findModel(db, 'trip'), key, person, now: new Date() })
  return approversOf(data, { db, person, values, meets: () => true })
}

// An inner list holds people who decide together. `[]` passes the node over, while `[[]]` is a
// step for which nobody was found. In the second case Ada's own places D3 and D2 count for Bo
// along with D1, so Bo meets a condition about D2.
it.each<[string, string, NodeSettings, string[][]]>([
  ['the head of two departments', 'ulf', described, [['ada']]],
  ['whoever is above that head', 'ada', described, [['bo']]],
  [
    'heads up to a department',
    'ulf',
    { pertype: '5', depdeep: 9, depdeepcond: "cdepcode = 'D2'" },
    [['ada']],
  ],
  ['nobody, at the top', 'bo', head, []],
  ['nobody, in charge of another department', 'eve', head, []],
  ['nobody, which stops the record, without a head', 'dee', head, [[]]],
  ['nobody, either, of several heads', 'dee', { pertype: '5', depdeep: 2 }, [[]]],
  ['several whom the record names', 'dee', search('copercode = {group}'), [['ada', 'ulf']]],
  ['nobody by an empty value', 'dee', search("cposition = '{sort}'"), [[]]],
  ['a department by its whole name', 'bo', search("cdepcode like '%@@depname%'"), [['bo']]],
])('asks %s', (_, person, data, people) => {
  expect(ask('trip-1', person, data)).toEqual(people)
})

// Only the maker is bound to the department stored with the record: Ulf gets Bo, the head of D1,
// while Dee is still judged by D10, which has no head. Once D1 is closed, Ulf's own department
// counts again and leads to Ada.
it('asks the head of the department in which its maker has entered a record, until that closes', () => {
  db.script("update vo_trip set zolva_maker = 'ulf', zolva_department = 'D1' where keyid = 'trip-10'")
  expect([ask('trip-10', 'ulf', head), ask('trip-10', 'dee', head)]).toEqual([[['bo']], [[]]])
  db.script("update departments set closed = 1 where code = 'D1'")
  expect(ask('trip-10', 'ulf', head)).toEqual([['ada']])
})
