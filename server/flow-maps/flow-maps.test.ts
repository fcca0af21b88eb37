/*
 * Runs the flow operations against a test server, through the same calls that a signed-in person
 * makes. The tests share one database: the demo map and rules are read once at the start, and the
 * map is saved again before each test. Tests change copies of these and save them, then compare
 * the answers with what plain SQL finds or with the expected words. Other things that a test
 * changes, such as the rights of a form, are not put back by beforeEach.
 */
import { afterAll, beforeEach, expect, it } from 'vitest'
import type { FlowMap, NodeRecords } from '../../common/flow/map'
import type { RuleFlow } from '../../common/flow/rules'
import { rereadForm } from '../rights/stored-forms'
import { storeFormFile } from '../setup/form-files'
import { startTestServer } from '../testing'

const server = startTestServer()
const { db } = server
afterAll(() => server.stop())

async function call<Result = unknown>(person: string, name: string, values: Record<string, string>) {
  const answer = await server.ask(name, values, server.signIn(person))
  return answer.json<{ bsuc: boolean; msg: string; result: Result; result1: { curnodeid: string } }>()
}

/**
 * An unknown code leaves an empty text, which JSON.parse throws on, so the tests stop at loading
 * instead of running without a flow.
 */
const stored = <Flow>(code: string) =>
  JSON.parse(
    db.one<{ graph: string }>('select graph from flow_maps where code = ?', code)?.graph ?? '',
  ) as Flow
const demoMap = stored<FlowMap>('sales_map')
const demoRules = stored<RuleFlow>('order_rules')

const save = (map: FlowMap, person = 'sheji') =>
  call(person, 'sysrun_saveflowmap', { flowcode: 'sales_map', data: JSON.stringify(map) })
/**
 * Gives the message alone; an empty one means that the stored flow has no fault.
 */
const test = async (flowcode: string) => (await call('sheji', 'sysrun_testflowmap', { flowcode })).msg

beforeEach(() => save(demoMap))

/**
 * Picks an order with a product that some request asks for too. Without such a product the way
 * from order to request would find nothing.
 */
const order = db.one<{ keyid: string; ccustomer: string }>(
  `select keyid, ccustomer from vo_order o where exists (
     select 1 from vb_order_lines l join vb_request_lines r on r.cproduct = l.cproduct where l.headid = o.keyid)`,
) as { keyid: string; ccustomer: string }

/**
 * The keys are sorted because keysOf sorts too, so that the order in which records are found
 * doesn't matter. Nodes are answered under their meta id: 'order' is looked up as 'at-order'.
 */
async function compute(person = 'zhangwei', key = order.keyid) {
  const asked = { flowcode: 'sales_map', vo: 'order', formid: 'order', key }
  const reply = await call<NodeRecords[]>(person, 'sysrun_computeflowmap', asked)
  const at = (node: string) => reply.result.find(({ nodeid }) => nodeid === `at-${node}`) as NodeRecords
  return { ...reply, at, keys: (node: string) => [...at(node).keys].sort() }
}

const keysOf = (sql: string, ...values: string[]) =>
  db
    .all<{ keyid: string }>(sql, ...values)
    .map(({ keyid }) => keyid)
    .sort()

it('finds what belongs to a record along the links, both ways', async () => {
  const { result1, keys, at } = await compute()
  expect(result1.curnodeid).toBe('at-order')
  expect(keys('order')).toEqual([order.keyid])
  expect(keys('customer')).toEqual(keysOf('select keyid from vo_customer where ccode = ?', order.ccustomer))
  const lines = 'select cproduct from vb_order_lines where headid = ?'
  expect(keys('product')).toEqual(
    keysOf(`select keyid from vo_product where ccode in (${lines})`, order.keyid),
  )
  // A request can have several lines with products of this order, hence the distinct.
  const requests = keysOf(
    `select distinct headid as keyid from vb_request_lines where cproduct in (${lines})`,
    order.keyid,
  )
  // Two empty lists would be equal as well, so this makes sure that there is something to find.
  expect(requests).not.toEqual([])
  expect(keys('request')).toEqual(requests)
  // The request hangs on the product's node, not on the order's: it is reached in two steps.
  expect(at('request').linknode).toEqual([{ linknodeid: 'product', blink: true }])
  expect(at('customer').viewdata).toEqual([
    {
      key: keys('customer')[0],
      data: db.one('select cname from vo_customer where ccode = ?', order.ccustomer)?.cname,
    },
  ])
})

it('lists records with the names of their choices, also of those that only a form has', async () => {
  const options = { options: [{ value: 'sh', label: '上海' }] }
  storeFormFile(db, 'cities', {
    title: '城市',
    datasets: [{ kind: 'datamodel', code: 'order', model: 'order' }],
    design: { form: {}, list: [{ type: 'select', field: 'ccity', options }] },
  })
  // The order's node now opens with the form stored above, which is where the choices of ccity
  // come from.
  const map = structuredClone(demoMap)
  Object.assign(map.nodeList.find(({ id }) => id === 'order')?.meta ?? {}, {
    viewtmp: '{cservices} {burgent} {ccity}',
    data: { voucherno: 'order', formid: 'cities' },
  })
  await save(map)
  // Each field is shown in its own way: 'install,recycle' becomes 上门安装、旧物回收, 1 becomes 是, and 'sh'
  // becomes 上海 by the form's options.
  db.run(
    "update vo_order set cservices = 'install,recycle', burgent = 1, ccity = 'sh' where keyid = ?",
    order.keyid,
  )
  expect((await compute()).at('order').viewdata).toMatchObject([{ data: '上门安装、旧物回收 是 上海' }])

  // The second half hides cservices at a node of an approval flow. It takes a flow, a run of it
  // for this order and a task at node n.
  const editinfo = [{ FieldName: 'cservices', IsHead: '是', Hidden: true }]
  const graph = JSON.stringify({ nodeList: [{ id: 'n', meta: { data: { editinfo } } }] })
  const flow = db.run("insert into flows (model, graph, published) values ('order', ?, '')", graph).id
  const run = db.run(
    `insert into flow_runs (flow, model, record_key, title, form, submitter, submitted)
     values (?, 'order', ?, '', 'order', 'lina', '')`,
    flow,
    order.keyid,
  ).id
  // The task is zhangwei's, who is also the one that compute asks for by default.
  db.run(
    `insert into flow_tasks (run, grade, node, kind, person, panel, need, in_turn, origin, note, ready, held, passed,
       state, memo, signature, arrived, done)
     values (?, 0, 'n', 'approval', 'zhangwei', 0, 1, 0, '', '', 1, 0, 0, '待审批', '', '', '2026-01-01', '')`,
    run,
  )
  // The record is still listed; only the hidden field is gone from its text, along with the space
  // after it.
  expect((await compute()).at('order').viewdata).toMatchObject([{ data: '是 上海' }])
})

type Data = NonNullable<FlowMap['nodeList'][number]['meta']['data']>

// The caller is zhangwei in each case. The third condition would hold for him by its first half,
// but it can't be read as a whole, and then the records are hidden.
it.each<[string, Data, isShown: boolean]>([
  ['a condition that the caller meets', { authsql: "copercode = '@@opercode'" }, true],
  ['a condition about others', { authsql: "copercode = 'lina'" }, false],
  ['a condition that nobody can read', { authsql: "copercode = 'zhangwei' or 1 in (select 1)" }, false],
  ['a function of designers', { menucode: '50010301' }, false],
  ['a function that is gone', { menucode: 'nowhere' }, false],
])('shows records only under the rights of their node: %s', async (_, rights, isShown) => {
  const map = structuredClone(demoMap)
  // bauth has to be switched on too, as menucode and authsql count for nothing without it.
  Object.assign(map.nodeList.find(({ id }) => id === 'customer')?.meta.data ?? {}, { bauth: true }, rights)
  await save(map)
  expect((await compute()).keys('customer').length > 0).toBe(isShown)
})

it('shows nobody records that they may not open', async () => {
  // The rights are written straight into the table, so the form has to be read again before they
  // count.
  const setRights = (rights: string) => {
    db.run("update forms set rights = ? where id = 'request'", rights)
    rereadForm(db, 'request')
  }
  // Shows that there are requests to see under the old rights, so that the empty list below is due
  // to the new ones.
  expect((await compute('sunyue')).keys('request')).not.toEqual([])
  setRights('designer')
  expect((await compute('sunyue')).keys('request')).toEqual([])
  const request = { flowcode: 'sales_map', vo: 'request', formid: 'request', key: 'request-1' }
  // Requests met along the way are merely left out, but a computation that starts from one is
  // refused.
  expect((await call('sunyue', 'sysrun_computeflowmap', request)).bsuc).toBe(false)
  // Later tests use the same form, and only the map is restored for them.
  setRights('user')
})

// Each case pairs the start of the expected message with the change that causes it. If the demo
// map lacked the node or link, the change would go to a throwaway object and the expected fault
// would not appear.
it.each<[fault: string, (map: FlowMap) => void]>([
  ['', () => undefined],
  [
    '连线[客户下单]（客户 → 销售订单）：关联条件设置不完整',
    ({ linkList: [link] }) => Object.assign(link?.meta ?? {}, { condition: [{ from: 'ccode', to: null }] }),
  ],
  [
    '节点[客户]的窗体[order]不存在',
    ({ nodeList: [node] }) => Object.assign(node?.meta.data ?? {}, { formid: 'order' }),
  ],
  [
    '节点[客户]：菜单[x]不存在',
    ({ nodeList: [node] }) => Object.assign(node?.meta.data ?? {}, { bauth: 1, menucode: 'x' }),
  ],
  [
    '节点[客户]：权限控制SQL无效',
    ({ nodeList: [node] }) => Object.assign(node?.meta.data ?? {}, { bauth: 1, authsql: 'salary > 1' }),
  ],
  [
    '节点[客户]的显示模板：客户没有字段[cphon]',
    ({ nodeList: [node] }) => Object.assign(node?.meta ?? {}, { viewtmp: '{ccode} 电话:{cphon}' }),
  ],
  [
    '连线[客户下单]（客户 → 销售订单）：关联条件设置不完整',
    ({ linkList: [link] }) => Object.assign(link?.meta ?? {}, { condition: [{ from: 1 }] }),
  ],
  [
    '连线[客户下单]（客户 → 销售订单）：销售订单没有字段[gone]',
    ({ linkList: [link] }) => Object.assign(link?.meta ?? {}, { condition: [{ from: 'ccode', to: 'gone' }] }),
  ],
  [
    '连线[客户下单]（客户 → 销售订单）：[订单类型]中存的是“sample”，不是“样品”',
    ({ linkList: [link] }) =>
      Object.assign(link?.meta ?? {}, { condition: [{ from: "'样品'", to: 'ctypecode' }] }),
  ],
  [
    '节点[客户]存在重复连线',
    ({ linkList }) =>
      linkList.push({
        id: 'back',
        startId: 'order',
        endId: 'customer',
        meta: { condition: [{ from: 'ccode', to: 'ccode' }] },
      }),
  ],
])('names what is wrong with a map: %s', async (fault, change) => {
  // demoMap itself has to stay as it is, since beforeEach saves it again for the next test.
  const map = structuredClone(demoMap)
  change(map)
  const saved = await save(map)
  // Only the start is compared: 节点[客户]的窗体[order]不存在 has 19 characters, so the message is cut after
  // 19. For an empty fault, undefined keeps the whole message, which then must be empty.
  expect((await test('sales_map')).slice(0, fault.length || undefined)).toBe(fault)
  // Designers read it without asking, at saving and whenever they open the map; others don't.
  const read = (bshow: string) => call('sheji', 'sysrun_getflowmap', { flowcode: 'sales_map', bshow })
  const notice = fault ? (expect.stringContaining(fault) as string) : ''
  // The save succeeds in spite of the fault; the notice is all that tells of it.
  expect([saved, await read('')]).toMatchObject([{ bsuc: true, notice }, { notice }])
  expect(await read('1')).not.toHaveProperty('notice')
})

// Works like the table for maps, with the changes made to the rules of an order.
it.each<[fault: string, (flow: RuleFlow) => void]>([
  ['', () => undefined],
  [
    '节点[大额订单折扣]：参数[订单金额]没有选择表头字段',
    ({ nodeList: [node] }) => Object.assign(node?.meta.data?.params?.[0] ?? {}, { field: '' }),
  ],
  [
    '节点[大额订单折扣]：参数[总额]不存在',
    ({ nodeList: [node] }) =>
      Object.assign(node?.meta.data?.rules?.[0]?.conditions?.[0] ?? {}, { field: '总额' }),
  ],
  [
    '节点[客户已启用]：数据模型[gone]不存在',
    ({ nodeList: [, node] }) => Object.assign(node?.meta.data?.rules?.[0] ?? {}, { voucherno: 'gone' }),
  ],
])('names what is wrong with rules: %s', async (fault, change) => {
  const flow = structuredClone(demoRules)
  change(flow)
  // Each case saves a whole flow made from demoRules, so nothing of the case before is left in it.
  await call('sheji', 'sysrun_saveruleflow', { flowcode: 'order_rules', data: JSON.stringify(flow) })
  expect((await test('order_rules')).slice(0, fault.length || undefined)).toBe(fault)
})

it('says what is opened', async () => {
  const { result } = await call('sheji', 'sysrun_getruleflow', { flowcode: 'order_rules' })
  expect(result).toMatchObject({ cflowname: '销售订单规则', cvouchername: '销售订单' })
})

it('is for designers to draw and for everybody to see', async () => {
  const asked = { flowcode: 'sales_map' }
  // The same person is refused when opening the map for drawing and let in with bshow '1'.
  expect((await call('sunyue', 'sysrun_getflowmap', asked)).bsuc).toBe(false)
  expect((await call('sunyue', 'sysrun_getflowmap', { ...asked, bshow: '1' })).bsuc).toBe(true)
  expect((await save(demoMap, 'zhangwei')).bsuc).toBe(false)
  expect((await call('sheji', 'sysrun_saveflowmap', { flowcode: 'sales_map', data: '{}' })).bsuc).toBe(false)
  // order_rules does exist, but as rules. Saving it as a map has to fail as if there were no such
  // code.
  expect((await call('sheji', 'sysrun_saveflowmap', { flowcode: 'order_rules', data: '{}' })).msg).toContain(
    '不存在',
  )
})

it('checks the largest map and says why a larger one is not saved', async () => {
  const [node] = demoMap.nodeList as [FlowMap['nodeList'][number]]
  const [link] = demoMap.linkList as [FlowMap['linkList'][number]]
  // Builds a chain without cycles: 1000 nodes get 999 links, from n0 → n1 to n998 → n999. All
  // nodes copy the first one, so a condition from ccode to ccode fits every link.
  const mapOf = (count: number): FlowMap => ({
    ...demoMap,
    nodeList: Array.from({ length: count }, (_, at) => ({ ...node, id: `n${at}` })),
    linkList: Array.from({ length: count - 1 }, (_, at) => ({
      ...link,
      meta: { condition: [{ from: 'ccode', to: 'ccode' }] },
      startId: `n${at}`,
      endId: `n${at + 1}`,
    })),
  })
  expect((await save(mapOf(1001))).msg).toContain('没有保存：流程最多 1000 个节点')
  await save(mapOf(1000))
  expect(await test('sales_map')).toBe('')
})
