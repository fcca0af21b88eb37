/*
 * Checks how a node's settings keep up when the fields entering it change. Each test builds a
 * small graph, lets a node record its incoming fields, or has them recorded already, and then
 * compares or updates its settings. The record has to exist before the source changes, since the
 * comparison runs against it.
 */
import { expect, it } from 'vitest'
import type { EtlMeta, FieldRecord } from './process'
import { followSource, knowSources, sourceChanges, takeSource } from './source-changes'
import { fieldsOf, graphWith } from './testing'

/**
 * Renames are recognised by an equal `orifieldname`. Here `c` comes from `c` and not from `a`, so
 * it counts as new and not as `a` renamed.
 */
const table = (names: string): FieldRecord[] =>
  fieldsOf(names).map((field) => ({ ...field, orifieldname: field.fieldname }))
const row = (name: string) => ({ fieldname: name, orifieldname: name })

/** A node that was set while "a b" entered it, and then "b c" in place of them. */
const cases: [name: string, settings: Partial<EtlMeta>, added: string, gone: string][] = [
  ['sum', { fields: [row('a')] }, 'c', 'a'],
  ['dataout', { fields: [{ fieldname: 'x', orifieldname: 'a' }] }, 'c', 'a'],
  ['excelout', { fields: [row('b')] }, 'c', ''],
  ['union', { fields: [row('a'), row('c')] }, '', 'a'],
  ['sort1', { sortfields: [row('a')] }, '', 'a'],
  [
    'filter',
    { filterlist: [{ ...row('b'), left: '', compare: '=', value: '', right: '', linkkey: '' }] },
    '',
    '',
  ],
  ['wash', { washitems: [] }, 'c', 'a'],
  ['link1', { maintable: 't', fields: [{ fieldname: 't_a', orifieldname: 't.a' }] }, 't.c', 't.a'],
  ['wx', {}, '', ''],
]

it.each(cases)('%s %j: new "%s", gone "%s"', (name, settings, added, gone) => {
  // The link makes `t` the nearest owner of fields before `n`, so its list is what enters.
  const graph = graphWith({ t: { name: 'tablein', fields: table('a b') }, n: { name, ...settings } }, 't>n')
  takeSource(graph, graph.node('n'))
  graph.node('t').meta.fields = table('b c')
  const changes = sourceChanges(graph, graph.node('n'))
  // Kinds without a naming, such as `wx`, yield undefined, which reads here as two empty strings.
  expect([changes?.added.join() ?? '', changes?.gone.join() ?? '']).toEqual([added, gone])
})

it('follows a field whose type a rule has changed', () => {
  const fields = fieldsOf('n:number')
  const data = { name: 'md5', cols: [{ fieldname: 'n', fieldtitle: '' }] }
  const washitems = [{ rulename: '', sortno: 10, data }]
  const graph = graphWith(
    {
      w: { name: 'wash', washitems, fieldsori: fields, fields: fieldsOf('n:number') },
      s: { name: 'sum1', fields: [{ fieldname: 'total', orifieldname: 'n', dbtype: 'number' }] },
    },
    'w>s',
  )
  // The stored list of `w` still says number although md5 yields text. This call corrects it
  // first; otherwise `s` would take over the outdated type.
  knowSources(graph)
  followSource(graph, graph.node('s'))
  expect(graph.node('s').meta.fields?.[0]?.dbtype).toBe('text')
})

it('follows a field that has got another alias, also in rules', () => {
  const rule = { name: 'replace', fieldname: 'a', newstr: 'x' }
  const washitems = [{ rulename: '', sortno: 10, data: rule }]
  const graph = graphWith(
    { t: { name: 'tablein', fields: table('a b') }, w: { name: 'wash', washitems } },
    't>w',
  )
  const wash = graph.node('w')
  takeSource(graph, wash)
  graph.node('t').meta.fields = [{ fieldname: 'amount', orifieldname: 'a' }, row('b')]
  // `amount` still comes from `a`, so it is neither added nor gone.
  expect(sourceChanges(graph, wash)).toEqual({ added: [], gone: [], renamed: new Map([['a', 'amount']]) })
  followSource(graph, wash)
  // `followSource` rewrites the rule but not `fieldsori`. Without this second record, `a` would be
  // reported as renamed again below.
  takeSource(graph, wash)
  expect(wash.meta.washitems?.[0]?.data).toEqual({ ...rule, fieldname: 'amount' })
  expect(sourceChanges(graph, wash)).toMatchObject({ gone: [], renamed: new Map() })
})
