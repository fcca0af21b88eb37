// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, reactive, ref, shallowRef, type VNode } from 'vue'
import type { FlowMap, MapMeta, MapNode } from '@common/flow/map'
import * as messages from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { createPanel } from '@/components/designer/panel/create-panel'
import type { Target } from '@/components/designer/panel/rows'
import type { Host } from '@/components/host'
import { faultOf } from './check-flow'
import { takeModel, type FieldKeeper } from './fields'
import { useFormerFields } from './former-fields'
import { mapKind } from './map-kind'
import { createMapViewer, type ShownMeta } from './viewer'

vi.mock('@/lib/messages')
// Only `send` is replaced, the rest of the module stays real. Its "好" is what the script test
// further down expects in a toast.
vi.mock('@/lib/request/http', async (original) => ({
  ...(await original()),
  send: async () => ({ data: { bsuc: true, msg: '好' }, status: 200, headers: {} }),
}))
// Only the call itself is faked. Helpers such as `accepted` and `resultRows` stay real, so answers
// are unpacked as in use.
vi.mock('@/lib/request/operation', async (original) => ({ ...(await original()), callOperation: vi.fn() }))

const open = vi.spyOn(window, 'open').mockReturnValue(null)
// Clears the recorded calls but not the implementations: `window.open` stays stubbed, and
// `callOperation` goes on answering as the last test set it until another test sets it anew.
beforeEach(() => vi.clearAllMocks())

const field = { cfieldname: 'ccode', cdescription: '编号', ctabtext: '单据', bhead: '是', cdbtype: '文本' }
/**
 * `more` is spread over the meta as a whole, so a test that gives its own `data` also loses the
 * default fields. The id in the meta differs from that of the node: "A" has "m-A".
 */
const node = (id: string, more: Partial<MapMeta> = {}): MapNode => ({
  id,
  width: 130,
  height: 70,
  coordinate: [0, 0],
  meta: { prop: 'bill', id: `m-${id}`, title: id, data: { fields: [field] }, ...more },
})
/**
 * A link is given as start, end and the two sides of its one condition, which both name `ccode`
 * unless told otherwise.
 */
const mapOf = (nodes: MapNode[], ...links: [string, string, from?: string, to?: string][]): FlowMap => ({
  width: 4000,
  height: 4000,
  origin: [0, 0],
  nodeList: nodes,
  linkList: links.map(([startId, endId, from = 'ccode', to = 'ccode'], place) => ({
    id: `l${place}`,
    startId,
    endId,
    meta: { title: `${startId}${endId}`, condition: [{ from, to }] },
  })),
})
/**
 * Shared objects: the test on changed models replaces the data of B through its reactive map.
 * Tests after it make their own nodes.
 */
const [a, b, c, d] = ['A', 'B', 'C', 'D'].map((id) => node(id)) as [MapNode, MapNode, MapNode, MapNode]

// The order of the nodes decides which fault is told: with B listed before A, their cycle is
// blamed on B. In the conditions, "编号" is a field's title and not its name, so it fails, while
// `keyid` passes unlisted because it is a plain word, and '001' because it is quoted.
test.each<[FlowMap, string | undefined]>([
  [mapOf([]), undefined],
  [mapOf([a]), undefined],
  [mapOf([a, b]), '节点[A]未连线'],
  [mapOf([node('', { data: {} })]), '节点字段集合为空'],
  [mapOf([b, a], ['A', 'B'], ['B', 'A']), '节点[B]存在重复连线'],
  // What only leads on from a cycle is right itself.
  [mapOf([d, b, c], ['B', 'C'], ['C', 'B'], ['C', 'D']), '节点[B]存在重复连线'],
  [mapOf([a, b], ['A', 'B', '  ']), '连线AB关联条件设置不完整'],
  [mapOf([a, b], ['A', 'B', 'ccode', '编号']), '连线AB关联条件设置不完整'],
  [mapOf([a, b], ['A', 'B', 'ccode', 'keyid']), undefined],
  [{ ...mapOf([a, b]), linkList: [{ id: 'l', startId: 'A', endId: 'B' }] }, '连线未指定关联条件'],
  [mapOf([a, b], ['A', 'B', "'001'"]), undefined],
])('finds what a map lacks before it is saved: %#', (map, fault) => {
  expect(faultOf(map, mapKind)?.text).toBe(fault)
})

test('another model leaves no fields of the last one behind, whichever answer comes last', async () => {
  const answers: ((fields: object[]) => void)[] = []
  // Each call leaves its resolver in `answers`, so the test can choose the order in which the
  // server replies.
  vi.mocked(callOperation).mockImplementation(() => new Promise((done) => answers.push(done as never)))
  const keeper: FieldKeeper = { voucherno: 'old', fields: [field] }
  const first = takeModel(keeper, 'first')
  // The old fields are gone before any answer has come, as `takeModel` empties them before it
  // waits.
  expect(keeper.fields).toEqual([])
  const second = takeModel(keeper, 'second')
  // The newer request is answered first. The late answer to the older one must then be ignored,
  // which its `takeModel` reports as false.
  answers[1]?.([{ ...field, cfieldname: 'second' }])
  answers[0]?.([{ ...field, cfieldname: 'first' }])
  expect(await Promise.all([first, second])).toEqual([false, true])
  expect(keeper.fields).toMatchObject([{ cfieldname: 'second' }])
})

test('a node that gets another model takes the names of its fields out of its links, and a form that lacks it', async () => {
  const map = reactive(mapOf([a, b, c], ['A', 'B'], ['B', 'C', "'1'"], ['A', 'C']))
  const [, changed] = map.nodeList as [MapNode, MapNode]
  // Set before the watcher starts, so that "old" is the model with which it compares the first
  // pick.
  changed.meta.data = { voucherno: 'old', formid: 'both', fields: [field] }
  const shown = shallowRef(map)
  const returns = ref(0)
  // The watcher is made outside a component, so a scope is needed to stop it at the end.
  const scope = effectScope()
  const { modelOf } = mapKind as Required<typeof mapKind>
  scope.run(() =>
    useFormerFields(
      () => shown.value,
      modelOf,
      () => returns.value,
    ),
  )
  const forms = { new: ['both'], last: ['other'] }
  // Only the query for forms sends `vo`. It never asks for "old" here, because picking the model a
  // node already has doesn't start that query.
  vi.mocked(callOperation).mockImplementation((name, sent) => {
    const { vo = '' } = sent as { vo?: keyof typeof forms | '' }
    const result = vo && forms[vo].map((formid) => ({ formid }))
    return Promise.resolve(name === 'sysrun_getvofields1' ? [field] : { bsuc: true, result }) as never
  })
  const row = mapKind.nodeRows(changed.meta).find(({ path }) => path === 'data.voucherno')
  const target = changed.meta as unknown as Target
  const { panel } = createPanel(() => target)
  // Calls the row's component as a plain function and takes `onPick` from the node it returns, so
  // no dialog has to be mounted. The tick afterwards lets the watcher on the models run.
  const pick = async (ccode: string) => {
    const { component } = row?.editor as unknown as { component: (props: object) => VNode }
    await (component({ target, panel, row }).props?.onPick as (model: object) => Promise<void>)({ ccode })
    await nextTick()
  }
  const pairs = () => map.linkList.map(({ meta }) => meta?.condition?.[0])
  const kept = { from: 'ccode', to: 'ccode' }
  // The same model again is no change, so the links keep their names.
  await pick('old')
  expect(pairs()).toEqual([kept, { from: "'1'", to: 'ccode' }, kept])
  // Only the sides that belong to B are touched: the link from A loses its `to`, while the link to
  // C keeps '1', a constant. The form stays, as it is listed for "new" too.
  await pick('new')
  expect(pairs()).toEqual([{ from: 'ccode', to: '' }, { from: "'1'", to: 'ccode' }, kept])
  expect(changed.meta.data.formid).toBe('both')
  // The forms of "last" don't include "both", so the node loses its form.
  await pick('last')
  expect(changed.meta.data.formid).toBe('')

  // What is loaded again is as it was saved.
  shown.value = reactive(mapOf([node('B', { data: { voucherno: 'old' } }), a], ['A', 'B']))
  // B goes from "last" to "old" here, which would cost the link its name. The raised count marks
  // the graph as loaded again, so the watcher leaves it alone.
  returns.value++
  await nextTick()
  expect(shown.value.linkList[0]?.meta?.condition).toEqual([kept])
  scope.stop()
})

/**
 * Loads a viewer whose map has been through JSON, so its metas are copies of those the test made.
 * Every other query is answered with a single record, key 7, for the node with meta id "m-A"; the
 * rest have none.
 */
async function viewerOf(map: FlowMap, form: Host | null = null) {
  vi.mocked(callOperation).mockImplementation(
    (name) =>
      Promise.resolve(
        name === 'sysrun_getflowmap'
          ? { bsuc: true, result: { cflowdata: JSON.stringify(map) } }
          : { bsuc: true, result: [{ nodeid: 'm-A', keys: ['7'], viewdata: [], linknode: [] }], result1: {} },
      ) as never,
  )
  const viewer = createMapViewer({ flowcode: 'f', voucherno: 'v', formid: 'o', key: '1' }, form)
  await viewer.load()
  const metas = viewer.flowdata?.nodeList.map(({ meta }) => meta as ShownMeta) ?? []
  return { viewer, metas: metas as [ShownMeta, ...ShownMeta[]] }
}

test('opens records in the dialog of a form, else in a window', async () => {
  const showDialog = vi.fn()
  const way = (opentype: string) => node('A', { urlpara: 'a=1&b', data: { formid: 'x y', opentype } })
  const map = mapOf([way('modal'), way('win'), way('other')])
  const inForm = await viewerOf(map, { showDialog } as unknown as Host)
  // Three nodes are opened, yet one dialog and one window are expected: an `opentype` that is
  // neither "modal" nor "win" opens nothing.
  for (const meta of inForm.metas) inForm.viewer.openLink(meta, '7&8')
  expect(showDialog.mock.calls).toMatchObject([
    [{ name: 'x y', formpara: { key: '7&8', fromflow: true, a: '1' }, fullscreen: true }],
  ])
  // Form and key are encoded, so the "&" in "7&8" can't split the address. The node's own
  // parameters follow as they were written.
  const address = '#/show?formid=x%20y&key=7%268&fromflow=1&a=1&b'
  expect(open.mock.calls.map(([opened]) => opened)).toEqual([address])
  // Without a form to show the dialog, even a "modal" node opens a window.
  const alone = await viewerOf(map)
  alone.viewer.openLink(alone.metas[0], '7&8')
  expect(open).toHaveBeenLastCalledWith(address, '_blank', 'noopener')
})

test('runs the link scripts of nodes as the viewer; one that is no script leaves the others alone', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  // The dashes of the meta id are dropped in the name of the method: "B-1-2" becomes `link_B12`.
  const scripted = (id: string, linkscript: string) =>
    node(id, { id: `${id}-1-2`, linkscript, data: { defscript: 1, voucherno: 'order', formid: 'o' } })
  const { viewer, metas } = await viewerOf(
    mapOf([scripted('A', 'this is none'), scripted('B', 'this.dtitle = [voucherno, formid, keyid].join()')]),
  )
  expect(vi.mocked(messages.alertBox).mock.calls.join()).toContain('自定义联查脚本(A)代码错误:')
  expect(viewer).toHaveProperty('link_B12')
  // The script runs in place of the usual opening, with the viewer as `this`. It gets the node's
  // own model "order", not the "v" with which the viewer was made.
  viewer.openLink(metas[1] as ShownMeta, '7')
  expect(viewer.dtitle).toBe('order,o,7')
  expect(open).not.toHaveBeenCalled()
})

test('link scripts have the functions that all scripts share, and whatever they throw is told', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const run = async (linkscript: string) => {
    const { viewer, metas } = await viewerOf(mapOf([node('A', { linkscript, data: { defscript: 1 } })]))
    viewer.openLink(metas[0], '7')
    return viewer
  }
  // The shared functions are reached through `this`. The type 4 given to `msg` ends up as a
  // warning toast.
  const viewer = await run(`
    const { data } = await this.getSysRemotDataAsync({ type: 'sysrun_x', method: 'post' }, { key: keyid })
    this.msg(data.msg, 4)
    this.dkey = this.uuid()`)
  await vi.waitFor(() => expect(messages.toast.warning).toHaveBeenCalledWith('好', undefined))
  expect(viewer.dkey).toHaveLength(36)

  // One script fails before any wait, one after a wait, and one returns a promise that is
  // rejected. All must be told in the same way.
  for (const script of ['gone()', 'await null\ngone()', 'return Promise.reject(new Error("gone"))']) {
    // Otherwise the message of the script before would satisfy the check at once.
    vi.mocked(messages.toast.warning).mockClear()
    await run(script)
    const told = () => String(vi.mocked(messages.toast.warning).mock.calls)
    await vi.waitFor(() => expect(told()).toMatch(/^脚本\[A link_mA\]执行错误:.*gone/))
  }
})

test('fades the colours of nodes without records, where they are written as rgb', async () => {
  const { viewer, metas } = await viewerOf(
    mapOf([node('A'), node('B'), node('C', { titlecolor: '#ff0000' })]),
  )
  // A has a record and keeps the default colour, B has none and gets 0.6 opacity. C has none
  // either, but its colour has no closing bracket to put the opacity in.
  expect(metas.map((meta) => viewer.getColor(meta))).toEqual([
    'rgb(47,122,225)',
    'rgb(47,122,225,0.6)',
    '#ff0000',
  ])
})
