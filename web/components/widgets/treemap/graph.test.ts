/*
 * Checks how nested rows become nodes and links by way of the fields that the config names, when a
 * top gets a root of its own, and how a branch is made alone below a node that is already shown.
 */
import { expect, it, vi } from 'vitest'
import { branchOf, graphOf } from './graph'

const config = {
  idfield: 'code',
  textfield: 'name',
  itemsfield: 'children',
  linetextfield: 'role',
  nodeexpandfiled: 'open',
  nodeheightfiled: 'tall',
  nodecolorfiled: 'colour',
}
/**
 * The number 0 folds it just as the text '0' would, '48' becomes a number, and the empty colour
 * leaves the node without a `color`.
 */
const leaf = { code: 3, name: '采购部', role: '孙悦', open: 0, tall: '48', colour: '' }
/**
 * Without an `open` it counts as expanded, and the null among its children is passed over.
 */
const company = {
  code: 1,
  name: '公司',
  colour: 'red',
  children: [{ code: 2, name: '销售部', open: '1', text: 'x' }, null, leaf],
}

it('makes a node of each row and a link to each child', () => {
  const { rootId, nodes, links } = graphOf([company], config)
  expect([rootId, nodes.map(({ id }) => id)]).toEqual([1, [1, 2, 3]])
  expect(links).toEqual([
    { from: 1, to: 2, text: '' },
    { from: 1, to: 3, text: '孙悦' },
  ])
  expect(nodes[0]).toEqual({
    id: 1,
    text: '公司',
    data: { code: 1, name: '公司', colour: 'red' },
    expanded: true,
    color: 'red',
  })
  // `data` leaves out `id`, `text` and the field of the children, whatever the row holds in them.
  expect(nodes[1]?.data).not.toHaveProperty('text')
  expect(nodes[2]).toMatchObject({ text: '采购部', expanded: false, height: 48 })
  expect(nodes[2]).not.toHaveProperty('color')
})

it('gives several rows at the top a root', () => {
  const { rootId, nodes, links } = graphOf([{ code: 'a' }, { code: 'b' }], config)
  expect(nodes.map(({ id, text }) => [id, text])).toEqual([
    ['root_0', '根节点'],
    ['a', ''],
    ['b', ''],
  ])
  expect(links.map(({ from, to }) => [from, to])).toEqual([
    [rootId, 'a'],
    [rootId, 'b'],
  ])
})

it('asks the format script for each row below a shown node', () => {
  const format = vi.fn(({ name }: Record<string, unknown>) => (name === '采购部' ? '<b>!</b>' : undefined))
  const { nodes } = branchOf(company.children, 1, config, format)
  expect(nodes.map(({ markup }) => markup)).toEqual([undefined, '<b>!</b>'])
  expect(format).toHaveBeenCalledWith(leaf)
})
