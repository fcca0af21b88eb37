// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { ApprovalFlow, ApprovalNode, FlowDetail, NodeKind, NodeSettings } from '@common/flow/approval'
import { wayOf } from '@common/flow/way'
import { storedFlow } from '../kit/stored-flow'
import { placesOf, swapped } from './branches'
import { faultOf, nodesAskingSubmitters } from './check-flow'
import { nodesChangingOthers } from './editor/field-rights'
import { newFlow, newNode } from './node-kinds'

/**
 * Letters that aren't listed, such as 'a' and 'b', become approval nodes in `flowOf`.
 */
const kinds: Record<string, NodeKind> = { s: 'start', e: 'end', c: 'condition', d: 'condition' }

/** "sa ae": links between nodes that are named by one letter; "c" and "d" are branches. */
function flowOf(links: string, settings: NodeSettings = {}): ApprovalFlow {
  // The added 's' and 'e' give every flow both ends even where no link names them, and the set
  // keeps the start first: 'sa' yields s, a and e.
  const nodeList = [...new Set(`s${links.replace(/\W/g, '')}e`)].map((id): ApprovalNode => {
    const node = newNode(kinds[id] ?? 'approval', [0, 0])
    // Every node with data gets a condition. `settings` come after it and can override it, but
    // only on node a; for other nodes the last argument is false, which `Object.assign` skips.
    if (node.meta.data) Object.assign(node.meta.data, { ifcond: 'itotal > 1' }, id === 'a' && settings)
    return { id, ...node, meta: { ...node.meta, desc: id } }
  })
  // A single letter makes a node but no link, as in 'a se', where a stays unconnected.
  const linkList = links
    .split(' ')
    .filter((link) => link.length === 2)
    .map((link) => ({ id: link, startId: link.charAt(0), endId: link.charAt(1) }))
  return { ...newFlow(), nodeList, linkList }
}

// The last three rows belong together: a pass count of 0 is accepted while `ifcond` or `arrifcond`
// holds something, and becomes a fault once `ifcond` is emptied and no `arrifcond` is given.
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

test('before a publication designers read where scripts leave open what approvers change', () => {
  const field = { FieldName: 'idays', IsHead: '是' }
  const flow = flowOf('sa ab be', { editinfo: [{ ...field, Editable: '1' }] })
  // Only node a carries `editinfo`, so no other can be named. Following 'irate' tells which field
  // changes and gives an empty list; a further '*' leaves that open and gives a.
  const nodesFor = (...Following: string[]) => nodesChangingOthers(flow, [{ ...field, Following }])
  expect([nodesFor('irate'), nodesFor('irate', '*')]).toEqual([[], ['a']])
})

test('before a publication designers read where submitters approve their own records', () => {
  // The settings reach node a alone, which gets pertype '4'; c and d keep the '1' of a new node
  // and are therefore the two named.
  const flow = flowOf('sc sd ca da ae', { pertype: '4' })
  expect(nodesAskingSubmitters(flow)).toEqual(['c', 'd'])
})

test('a branch needs its condition, and a flow its ends', () => {
  const flow = flowOf('sc ce')
  Object.assign(flow.nodeList.find(({ id }) => id === 'c')?.meta.data ?? {}, { ifcond: ' ' })
  expect(faultOf(flow)).toMatchObject({ text: '节点c未设置转入条件', node: { id: 'c' } })
  // `flowOf` puts the start first, so `slice(1)` takes away just that node.
  expect(faultOf({ ...flow, nodeList: flow.nodeList.slice(1) })?.text).toBe('未找到开始节点')
})

test('branches are tried in the order of their links, which can be changed', () => {
  const flow = flowOf('sa ae ac ad ce de')
  // Places number only the links that lead to branch nodes: 'ac' is 1 although it stands third in
  // the list, after 'sa' and 'ae'.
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

test.each<[steps: string, links: string, hasPassed?: boolean]>([
  ['a1 b0*', 'sa:passed ab:passed be:coming'],
  ['a1 b. c.', 'sa:passed ab:coming bc:coming ce:coming'],
  ['a1 b1', 'sa:passed ab:passed be:passed'],
  ['a1 b!', 'sa:passed ab:passed'],
  // A vote that was won against somebody.
  ['a1 b1 b! c0*', 'sa:passed ab:passed bc:passed ce:coming'],
  ['a1 b1 b!', 'sa:passed ab:passed be:passed', true],
  // An agreement that was taken back, and then a refusal.
  ['a! b-', 'sa:passed'],
  // What was passed over lies on the way, a branch that wasn't taken does not.
  ['b1 c1', 'ab:passed sa:passed bc:passed ce:passed'],
  ['a1 c0*', 'sa:passed ac:passed ce:coming'],
  // Sent back to the first step, and on its way again.
  ['a1 b1 c! a0* b.', 'sa:passed ab:coming be:coming'],
])('the steps %j lead over %s', (steps, links, hasPassed) => {
  const flow = flowOf('sa ab ac ae bc be ce')
  // A step is written as node, pass mark and ending. 'b0*' becomes node b with an empty `bpass`
  // and `bready` '1', 'c!' gets the state 驳回, and 'b.' has no date. `igrade` is the position in
  // the text, counted from 0.
  const rows = steps.split(' ').map((step, igrade) => ({
    cnodeid: step.charAt(0),
    copername: step,
    igrade,
    bpass: { 1: '1', '-': '-1' }[step.charAt(1)] ?? '',
    bready: step.endsWith('*') ? '1' : '0',
    cstate: step.endsWith('!') ? '驳回' : '',
    ddate: step.endsWith('.') ? '' : '2026/03/02',
  })) as unknown as FlowDetail[]
  const way = wayOf(flow, rows, hasPassed)
  // The links are read in the order in which they were added, so the expected text fixes that
  // order too, as in 'ab:passed sa:passed'.
  expect([...way.links].map((link) => link.join(':')).join(' ')).toBe(links)
})

// Undefined and an empty text are different answers: the first comes from a refusal with an empty
// message, the second from a success whose flow is empty. A refusal with a message throws that
// message, and a missing session throws even without one.
test('only a refusal without a reason means that there is no flow yet', () => {
  expect(storedFlow({ bsuc: false, msg: '' })).toBeUndefined()
  expect(storedFlow({ bsuc: true, result: { cflowdata: '' } })).toBe('')
  expect(() => storedFlow({ bsuc: false, msg: '无权限' })).toThrow('无权限')
  expect(() => storedFlow({ bsuc: false, nosession: true })).toThrow()
})
