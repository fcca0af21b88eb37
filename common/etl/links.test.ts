/*
 * Writes graphs as short texts and checks whether a link from `a` to `b` is refused, and with what
 * words. The last test follows the way back from a node to the one whose fields it takes.
 */
import { expect, it } from 'vitest'
import { linkFault } from './links'
import { getPreFieldNode } from './sources'
import { graphWith } from './testing'

/** "a:tablein@erp b:filter a>b": nodes of a kind, perhaps with a connection, and links between them. */
function graphOf(text: string) {
  const parts = text.split(' ')
  const nodes = parts.flatMap((part) => {
    // A link such as `a>b` has no colon and matches nothing, so `id` stays empty and the part is
    // left out here.
    const [, id = '', name = '', conncode = ''] = /^(\w+):(\w+)@?(\w*)$/.exec(part) ?? []
    return id ? [[id, { name, conncode }] as const] : []
  })
  return graphWith(Object.fromEntries(nodes), ...parts.filter((part) => part.includes('>')))
}

// An empty text is a refusal without words, `undefined` a link that may be drawn.
it.each([
  ['a:tablein b:filter c:filter a>c', '节点a只能有一条连出线'],
  ['a:dataout b:filter', '结果集输出节点不允许添加后续节点'],
  ['a:tablein b:dataout c:sqlin c>b', '结果集输出节点只能有一个前置节点'],
  ['a:filter b:union', '数据库聚合节点前置只能是:数据库表关联 表/视图输入 SQL输入 聚合 合并 之一'],
  ['a:link b:union', '不允许关联或合并'],
  [
    'a:excelin b:sum',
    '数据库聚合节点前置只能是:数据库表关联 表/视图输入 SQL输入 数据库表关联 数据库表合并 之一',
  ],
  ['a:tablein b:tablein', ''],
  ['a:tablein b:sqlin', undefined],
  ['a:tablein b:link1 c:sqlin d:sqlin c>b d>b', '只允许2张表关联'],
  ['a:tablein@erp b:link c:tablein@crm c>b', '不同数据库之间无法关联或合并'],
  ['a:tablein b:link c:sqlin c>b', undefined],
  ['a:filter b:sort1 b>a', undefined],
])('%s: %s', (text, fault) => {
  const graph = graphOf(text)
  expect(linkFault(graph.node('a'), graph.node('b'), graph)?.text.toString()).toBe(fault)
})

it('finds the fields of a node before it, and an end in a cycle', () => {
  const way = graphOf('a:tablein f:filter s:sort1 o:dataout a>f f>s s>o')
  expect(getPreFieldNode(way, way.node('o'))?.id).toBe('a')
  const washed = graphOf('a:tablein w:wash o:dataout a>w w>o')
  expect(getPreFieldNode(washed, washed.node('o'))?.id).toBe('a')
  // With fields of its own `w` is the nearest owner; without them it was passed over.
  washed.node('w').meta.fields = [{ fieldname: 'split' }]
  expect(getPreFieldNode(washed, washed.node('o'))?.id).toBe('w')
  // `f` and `s` feed each other and neither has fields, so the search must not go round for ever.
  const cycle = graphOf('f:filter s:sort1 o:dataout f>s s>f s>o')
  expect(getPreFieldNode(cycle, cycle.node('o'))).toBeUndefined()
})
