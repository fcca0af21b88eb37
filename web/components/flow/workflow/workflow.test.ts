import { expect, test } from 'vitest'
import type { ApprovalFlow, ApprovalNode, FlowDetail, NodeKind, NodeSettings } from '@common/flow/approval'
import { storedFlow } from '../kit/stored-flow'
import { placesOf, swapped } from './branches'
import { faultOf } from './check-flow'
import { copyOf, newFlow, newNode } from './node-kinds'
import { markWay, progressColours, progressOf, wayLook } from './way'

const kinds: Record<string, NodeKind> = { s: 'start', e: 'end', c: 'condition', d: 'condition' }

/** "sa ae": links between nodes that are named by one letter; "c" and "d" are branches. */
function flowOf(links: string, settings: NodeSettings = {}): ApprovalFlow {
  const nodeList = [...new Set(`s${links.replace(/\W/g, '')}e`)].map((id): ApprovalNode => {
    const node = newNode(kinds[id] ?? 'approval', [0, 0])
    if (node.meta.data) Object.assign(node.meta.data, { ifcond: 'itotal > 1' }, id === 'a' && settings)
    return { id, ...node, meta: { ...node.meta, desc: id } }
  })
  const linkList = links
    .split(' ')
    .filter((link) => link.length === 2)
    .map((link) => ({ id: link, startId: link.charAt(0), endId: link.charAt(1) }))
  return { ...newFlow(), nodeList, linkList }
}

test.each<[links: string, settings: NodeSettings, text: string | undefined]>([
  ['sa ae', {}, undefined],
  ['sa ac ae ce', {}, undefined],
  ['sa ab ac be ce', {}, '节点[a]目标连线应为分支节点'],
  ['sa', {}, '节点[a]未连接结束节点'],
  ['a se', {}, '节点[a]未连线'],
  ['sb bf fb fa ae', {}, '节点[b]存在重复连线'],
  ['sa ae', { pertype: '2' }, '节点a未设置审批人'],
  ['sa ae', { pertype: '3' }, '节点a未设置审批职位'],
  ['sa ae', { pertype: '4' }, '节点a未设置部门主管层级'],
  ['sa ae', { pertype: '7' }, '节点a未设置部门分管领导层级'],
  ['sa ae', { pertype: '5' }, '节点a未设置终止部门主管层级'],
  ['sa ae', { eventtype: 'callapi' }, '节点a未设置webapi地址'],
  ['sa ae', { eventtype: 'calldll', assmname: 'x' }, '节点a未设置类名'],
  ['sa ae', { ipasscount: 0 }, undefined],
  ['sa ae', { ipasscount: 0, ifcond: '' }, '节点a未设置通过人数'],
  ['sa ae', { ipasscount: 0, ifcond: '', arrifcond: [{}] }, undefined],
])('the links %j with %j: %s', (links, settings, text) => {
  expect(faultOf(flowOf(links, settings))?.text).toBe(text)
})

test('a branch needs its condition, and a flow its ends', () => {
  const flow = flowOf('sc ce')
  Object.assign(flow.nodeList.find(({ id }) => id === 'c')?.meta.data ?? {}, { ifcond: ' ' })
  expect(faultOf(flow)).toMatchObject({ text: '节点c未设置转入条件', node: { id: 'c' } })
  expect(faultOf({ ...flow, nodeList: flow.nodeList.slice(1) })?.text).toBe('未找到开始节点')
})

test('branches are tried in the order of their links, which can be changed', () => {
  const flow = flowOf('sa ae ac ad ce de')
  expect([...placesOf(flow)]).toEqual([
    ['ac', 1],
    ['ad', 2],
  ])
  const [, , first, second] = flow.linkList as [
    unknown,
    unknown,
    (typeof flow.linkList)[0],
    (typeof flow.linkList)[0],
  ]
  expect([...placesOf({ ...flow, linkList: swapped(flow.linkList, first, second) }).keys()]).toEqual([
    'ad',
    'ac',
  ])
})

test('the way of a record leads over its nodes and both ends; a copy is no part of it', () => {
  const flow = flowOf('sa ac ae ce')
  const [, a] = flow.nodeList as [ApprovalNode, ApprovalNode]
  flow.nodeList.push(copyOf(a, flow))
  const row = (copername: string, bready: string) => ({ cnodeid: 'a', copername, bready }) as FlowDetail
  const rows = [row('李娜娜', '0'), row('许梅', '0'), row('李娜娜', '1')]
  markWay(flow, rows)
  expect(flow.nodeList.map(({ meta }) => meta.onway).join('')).toBe('01000')
  expect(progressOf(rows).get('a')).toEqual({ names: '李娜娜,许梅', isCurrent: true })

  const node = (id: string) => flow.nodeList.find((each) => each.id === id) as ApprovalNode
  const look = wayLook(progressColours)
  const colours = flow.linkList.map(({ startId, endId }) => look(node(startId), node(endId)).colour)
  expect(colours).toEqual(['green', '#ccc', 'green', '#ccc'])
})

test('only a refusal without a reason means that there is no flow yet', () => {
  expect(storedFlow({ bsuc: false, msg: '' })).toBeUndefined()
  expect(storedFlow({ bsuc: true, result: { cflowdata: '' } })).toBe('')
  expect(() => storedFlow({ bsuc: false, msg: '无权限' })).toThrow('无权限')
  expect(() => storedFlow({ bsuc: false, nosession: true })).toThrow()
})
