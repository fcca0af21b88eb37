/*
 * Takes small graphs through the steps that a join's settings pass: finding the inputs, refusing
 * or warning, filling the lists and following new aliases. `setLinkFields` runs before the steps
 * that come later, because it records in `linklistori` the inputs that `joinInputHint`,
 * `followAliases` and `maintablechange` go by. The last table tests which inputs a union accepts.
 */
import { expect, it } from 'vitest'
import {
  followAliases,
  joinInputFault,
  joinInputHint,
  joinInputs,
  maintablechange,
  setLinkFields,
} from './joins'
import type { EtlMeta } from './process'
import { fieldsOf, graphWith } from './testing'
import { unionInputFault } from './unions'

const orders = { name: 'tablein', fields: fieldsOf('code customer') }
const people = { name: 'tablein', fields: fieldsOf('code') }

/**
 * The first input reaches the join through the filter `f`, the second directly, so both ways of
 * finding an input are covered.
 */
function joinOf(name: string, settings: Partial<EtlMeta> = {}) {
  const graph = graphWith(
    { o: orders, p: people, f: { name: 'filter' }, j: { name, ...settings } },
    'o>f',
    'f>j',
    'p>j',
  )
  return { join: graph.node('j').meta, inputs: joinInputs(graph, graph.node('j')) }
}

it('finds the inputs of a join behind a filter: in memory they are the nodes before it', () => {
  const names = (name: string) =>
    joinOf(name).inputs.map(({ entry, fields }) => [entry.tablename, fields.length])
  // For `link1` the alias is that of the filter `f`, but its two fields are still those found at
  // `o`.
  expect(names('link')).toEqual([['o', 2], ['p', 1]]) // prettier-ignore
  expect(names('link1')).toEqual([['f', 2], ['p', 1]]) // prettier-ignore
})

it('names what keeps a join closed', () => {
  const { join, inputs } = joinOf('link')
  expect(String(joinInputFault(join, inputs.slice(1)))).toBe('请关联至少2个表')
  expect(String(joinInputFault({ ...join, name: 'link1' }, []))).toBe('请关联2个表')
  const [first, second] = inputs as [(typeof inputs)[0], (typeof inputs)[0]]
  const unnamed = { ...second, entry: { ...second.entry, tablename: ' ' } }
  expect(String(joinInputFault(join, [first, unnamed]))).toBe('节点p未设定别名')
  // The same input twice: the second `o` also stands at an earlier place than its own, which is
  // how a repeated alias is found.
  expect(String(joinInputFault(join, [first, first]))).toBe('有两个输入节点的别名都是[o]')
  expect(joinInputFault(join, inputs)).toBeUndefined()
})

it('says what has become of the inputs since a join was set', () => {
  const { join, inputs } = joinOf('link')
  const set = { ...join, ...setLinkFields(join, inputs) }
  const [first, second] = inputs as [(typeof inputs)[0], (typeof inputs)[0]]
  expect(joinInputHint(set, inputs)).toBeUndefined()
  expect(String(joinInputHint(set, [first, { ...second, fields: [] }]))).toContain('节点p还没有字段')
  const other = { ...second, entry: { ...second.entry, tablename: 'other' } }
  expect(String(joinInputHint(set, [first, other]))).toContain('输入节点已改变')
  // The one alias left is known, so only the differing count, 1 against 2, gives the change away.
  expect(String(joinInputHint(set, [first]))).toContain('输入节点已改变')
})

it('keeps its settings when inputs get other aliases, also each the one of the other', () => {
  const graph = graphWith({ o: orders, p: people, j: { name: 'link', maintable: 'o' } }, 'o>j', 'p>j')
  const join = graph.node('j')
  Object.assign(join.meta, setLinkFields(join.meta, joinInputs(graph, join)))
  const rename = (o: string, p: string) => {
    graph.node('o').meta.alias = o
    graph.node('p').meta.alias = p
    followAliases(graph, join)
  }
  // Halfway through a swap both aliases are `p`. No name would tell the inputs apart, so nothing
  // is changed until they differ again.
  rename('p', 'p')
  expect(join.meta.maintable).toBe('o')
  rename('p', 'o')
  // Both renames are applied in one pass. One after the other would turn `o` into `p` and back
  // again. The delivered names `o_code` and `p_code` stay with their fields.
  expect(join.meta).toMatchObject({
    maintable: 'p',
    linklist: [{ nodeid: 'p', tablename: 'o' }],
    linklistori: [{ tablename: 'p' }, { tablename: 'o' }],
    fields: [
      { orifieldname: 'p.code', fieldname: 'o_code' },
      { orifieldname: 'p.customer', fieldname: 'o_customer' },
      { orifieldname: 'o.code', fieldname: 'p_code' },
    ],
  })
})

it('fills a new join, and keeps the conditions of entries that stay', () => {
  const placeholder = { tablename: '', linktype: 'left', linkfield: [{ leftfield: '', rightfield: '' }] }
  const { join, inputs } = joinOf('link', { maintable: 'o', linklist: [placeholder] })
  const filled = setLinkFields(join, inputs)
  // The placeholder goes because no input has an empty alias. `p` comes in without a `linktype`.
  expect(filled.linklist).toEqual([{ nodeid: 'p', nodename: 'p', tablename: 'p', linkfield: [] }])
  expect(
    filled.fields.map(({ sortno, orifieldname, fieldname }) => [sortno, orifieldname, fieldname]),
  ).toEqual([
    [10, 'o.code', 'o_code'],
    [20, 'o.customer', 'o_customer'],
    [30, 'p.code', 'p_code'],
  ])
  const set = {
    ...filled.linklist[0],
    tablename: 'p',
    linktype: 'inner',
    linkfield: [{ leftfield: 'customer', rightfield: 'code' }],
  }
  expect(setLinkFields({ ...join, ...filled, linklist: [set] }, inputs).linklist).toEqual([set])
  // The main input was renamed.
  expect(setLinkFields({ ...join, ...filled, maintable: 'old' }, inputs).maintable).toBe('')
})

it('makes the former main input an entry without conditions', () => {
  const { join, inputs } = joinOf('link', { maintable: 'o' })
  const filled = { ...join, ...setLinkFields(join, inputs), maintable: 'p' }
  // `p` leaves the list as the new main input, and `o` returns from `linklistori`.
  expect(maintablechange(filled)).toEqual([{ nodeid: 'o', nodename: 'o', tablename: 'o', linkfield: [] }])
})

const one = { name: 'tablein', fields: fieldsOf('code total:number') }
/**
 * The second field is a counted `code`, which the last case expects to fit the number `total`.
 */
const counted = fieldsOf('city code').map((field, at) => ({ ...field, sumtype: at ? 'count' : '' }))

it.each([
  ['请选择至少2个输入节点', 'union', {}],
  ['输入节点必须是 数据库表输入 SQL输入 关联 之一', 'union', { b: { name: 'filter' } }],
  ['节点b别名不能为空', 'union', { b: { ...one, alias: ' ' } }],
  ['前置节点未发现数据集类型节点', 'union1', { b: { name: 'filter' } }],
  ['节点b与节点a列数量不一致', 'union', { b: orders, a: people }],
  ['字段total类型与[b]中不一致', 'union', { b: orders }],
  [undefined, 'union', { b: { ...one, fields: fieldsOf('no sum:number') } }],
  [undefined, 'union1', { b: { name: 'sum1', fields: counted } }],
])('union: %s', (text, name, others) => {
  const links = 'b' in others ? ['a>u', 'b>u'] : ['a>u']
  // `others` comes after `a`, so that a case can replace it: `people` then has one column against
  // the two of `orders`.
  const graph = graphWith({ a: one, ...others, u: { name } }, ...links)
  expect(unionInputFault(graph, graph.node('u'))?.text.toString()).toBe(text)
})
