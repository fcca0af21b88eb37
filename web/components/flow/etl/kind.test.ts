// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, it } from 'vitest'
import { takeSource } from '@common/etl/source-changes'
import { fieldsOf, graphWith } from '@common/etl/testing'
import { etlKind } from './kind'

// The sum uses "total" alone: losing "total" is told, and a source that stays as it was gives an
// empty text.
it.each([
  ['total price', ''],
  ['price', '节点 按设备 所用的字段已改名或不存在，运行时会出错，请打开节点设置确认'],
])('publishes a sum of "total" while "%s" reach it: "%s"', (names, told) => {
  const sum = { name: 'sum', desc: '按设备', fields: [{ fieldname: 'total', orifieldname: 'total' }] }
  const graph = graphWith({ t: { name: 'tablein', fields: fieldsOf('total price') }, s: sum }, 't>s')
  // Has to run while the source still has both fields, so that the next line counts as a change.
  takeSource(graph, graph.node('s'))
  graph.node('t').meta.fields = fieldsOf(names)
  expect(etlKind.publishGap?.(graph)).toBe(told)
})
