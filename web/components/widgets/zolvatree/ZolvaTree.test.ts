// @vitest-environment happy-dom
import '@/lib/test-page'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createApp, h, nextTick } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { alertBox } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { provideHost, type FormHost } from '@/components/host'
import { fakeHost } from '@/components/host/testing'
import type { TreeControl } from './tree'
import ZolvaTree from './ZolvaTree.vue'

vi.mock('@/lib/messages')
vi.mock('@/lib/request/operation')
beforeEach(() => void vi.clearAllMocks())

/**
 * The last row has no label and an empty list of children, so searches and clicks also meet a bare
 * node.
 */
const regions = [
  { value: 'e', label: '华东', children: [{ value: 'e1', label: '云砚市' }] },
  { value: 's', label: '华南', children: [{ value: 's1', label: '南岭市' }] },
  { value: 'n', children: [] },
]
/**
 * Each draw replaces this with its own clean-up. Pages left in the document would mislead the next
 * test, which finds nodes by id.
 */
let close = (): void => undefined
afterEach(() => close())

/**
 * Mounts the tree inside the document, since focus and getElementById work only there. The tree
 * registers itself with the host under its name, so a config that overrides 't' would leave `tree`
 * undefined here. `labels` passes over nodes that the filter hides.
 */
function draw(config: ControlDescriptor, members: Partial<FormHost> = {}, data: object[] = regions) {
  const host = fakeHost([], { formid: 'f', ...members })
  const page = document.createElement('div')
  document.body.append(page)
  const app = createApp({
    setup() {
      provideHost(host)
      return () => h(ZolvaTree, { config: { name: 't', ...config }, data: data as never })
    },
  })
  app.mount(page)
  close = () => {
    app.unmount()
    page.remove()
  }
  const labels = () =>
    [...page.querySelectorAll<HTMLElement>('.el-tree-node')]
      .filter((node) => !node.classList.contains('is-hidden'))
      .map((node) => node.querySelector('.label')?.textContent)
  return { host, page, labels, tree: host.zolvatreerefs.t as TreeControl }
}

const node = (value: string) => document.getElementById(`txt_${value}`)

// 'if (' can't be compiled, so checkchange is reported once with its own fault text while the
// other two scripts still run.
test('scripts run as the tree and reach its form; a broken one is told and the others work', async () => {
  const { host } = draw({
    btnclick: 'this.form.data.log += btnname + data.value',
    nodeclick: "_this.form.data.log += '|' + data.label",
    checkchange: 'if (',
    options: { btnfields: [{ btnid: 'b', btntitle: '查看' }] },
  })
  host.data.log = ''
  // One click reaches both scripts, the button's first: it adds 'b' and 'e', then the node's adds
  // '|华东'.
  node('e')?.parentElement?.querySelector('button')?.click()
  await vi.waitFor(() => expect(host.data.log).toBe('be|华东'))
  expect(alertBox).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^挂载树节点选择事件出错:/))
})

test('a script runs when rows have come, for the top level and for a node', async () => {
  const dsconfig = [{ DataType: 'userdef', DsCode: 'places' }]
  // The top level passes no arguments, which the script records as two undefined values; a node
  // passes its row and its tick.
  const afterload = '(_this.form.data.log ??= []).push([item?.label, checked])'
  // `lazy` and `topLevel` are declared further down; that works because test bodies run after the
  // whole module has been evaluated.
  const { host, tree } = draw({ ...lazy, afterload }, { dsconfig }, topLevel)
  expect(host.data.log).toEqual([[undefined, undefined]])
  vi.mocked(callOperation).mockResolvedValueOnce({ result: [{ value: 'e1', label: '云砚市' }] })
  tree.loadNodeData('e')
  await vi.waitFor(() =>
    expect(host.data.log).toEqual([
      [undefined, undefined],
      ['华东', false],
    ]),
  )
})

test('a click on a node without children does not tick it', async () => {
  const { tree } = draw({ options: { showcheck: true } })
  node('n')?.click()
  await nextTick()
  expect(tree.getCheckedNodes()).toEqual([])
})

// The names are empty strings on purpose: left out, they would fall back to 'value', 'label' and
// 'children' and nothing would be told. The messages come in the order of lacksOf.
test('what a design lacks is told', () => {
  draw({ options: { valuename: '', labelname: '', childrenname: '', blazy: true } }, { dsconfig: [] })
  expect(vi.mocked(alertBox).mock.calls.flat()).toEqual([
    '树形控件value字段未设置',
    '树形控件label字段未设置',
    '树形控件子项属性名未设置',
    '树形控件设置为懒加载，但[末级标识字段]未设置',
  ])
})

test('a search goes from match to match and around; a new text begins again', async () => {
  const { tree, labels } = draw({ options: { showfilter: true } })
  tree.filterText = '市'
  const found: unknown[] = []
  for (let times = 0; times < 3; times++) {
    await tree.search()
    found.push(tree.nodeid)
  }
  // Two rows contain the text, so the place of the next match runs 0, 1 and back to 0.
  expect(found).toEqual(['e1', 's1', 'e1'])
  expect(document.activeElement).toBe(node('e1'))
  tree.filterText = '华南'
  // The filter empties the old matches. Searching before it has run would go on with the list for
  // '市'.
  await vi.waitFor(() => expect(labels()).toEqual(['华南']))
  await tree.search()
  expect(tree.nodeid).toBe('s')
})

const lazy = {
  options: { datasource: 'places', blazy: true, levelflagname: 'leaf' },
}
/**
 * '1' marks a leaf and 'false' doesn't, so only the second row asks the server for children.
 */
const topLevel = [
  { value: 'all', label: '全部', leaf: '1' },
  { value: 'e', label: '华东', leaf: 'false' },
]

test('a node asks for its rows when it is opened, and again after a refusal', async () => {
  const dsconfig = [{ DataType: 'userdef', DsCode: 'places' }]
  const shared = { year: 2025 }
  const { tree, host, labels } = draw(lazy, { dsconfig, filterpara: { places: shared } }, topLevel)
  // The first load of the top level delivers the rows the form already has, without a request.
  expect(callOperation).not.toHaveBeenCalled()
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: false, msg: '没有权限' })
  tree.loadNodeData('e')
  await vi.waitFor(() => expect(alertBox).toHaveBeenCalledWith('没有权限'))
  // After a refusal the node must be closed and not loaded, or opening it again would send no new
  // request.
  expect(tree.getNode('e')).toMatchObject({ expanded: false, loaded: false, loading: false })

  vi.mocked(callOperation).mockResolvedValueOnce({ result: [{ value: 'e1', label: '云砚市', leaf: 1 }] })
  const loaded = vi.fn()
  tree.loadNodeData('e', loaded)
  await vi.waitFor(() => expect(loaded).toHaveBeenCalled())
  await nextTick()
  // The parent's value joins the parameters already set for the data set: year 2025 plus code 'e'.
  expect(callOperation).toHaveBeenLastCalledWith('sysrun_userdefdata', {
    formid: 'f',
    dscode: 'places',
    params: '{"year":2025,"code":"e"}',
  })
  expect(host.filterpara.places).toEqual({ year: 2025, code: 'e' })
  // The parameters were replaced by a copy, so an object shared with other data sets gains no
  // `code`.
  expect(shared).toEqual({ year: 2025 })
  expect(labels()).toEqual(['全部', '华东', '云砚市'])
  // The flag arrived as 1 and was turned into true before the rows were delivered.
  expect(tree.getNode('e1')).toMatchObject({ isLeaf: true, data: { leaf: true } })
})

// Without values the rows can't be told apart by key, yet the focus must still move one row at a
// time and wrap: down from the last to the first, up from the first to the last.
test('the arrows lead from row to row, also where rows lack their value', () => {
  const { page } = draw({}, {}, [{ label: '华东' }, { label: '华南' }, { label: '华北' }])
  const [first] = page.querySelectorAll<HTMLElement>('[role=treeitem]')
  first?.focus()
  const labels = ['ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowUp'].map((key) => {
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, code: key, bubbles: true }))
    return document.activeElement?.textContent
  })
  expect(labels).toEqual(['华南', '华北', '华东', '华北'])
})
