// @vitest-environment happy-dom
import '@/lib/test-page'
import '@/components/host/testing'
import { nextTick } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ControlDescriptor, FormDesign } from '@common/design'
import type { DataModelEntry } from '@common/wire/data-model'
import type { FrameHost } from '@/lib/frame-host'
import { confirmRisk, takeBack, toast } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { holdsUnsaved } from '@/lib/unsaved'
import { createDesigner } from './create-designer'
import { formDesigner } from './kind'

// Without a factory all functions of the module are replaced by mocks that give undefined, so
// nothing is shown and calls can be counted.
vi.mock('@/lib/messages')
vi.mock('@/lib/server', async (original) => ({ ...(await original<object>()), isProduc: () => true }))
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))
// People agree unless a test says otherwise for one question. The clearing before each test drops
// the calls, but not this answer.
vi.mocked(confirmRisk).mockResolvedValue(true)

/**
 * The name serves as function too, and as text where none is given.
 */
const button = (name: string, text = name) => ({ type: 'button', name, text, btnfun: name })
const designOf = (...list: ControlDescriptor[]): FormDesign => ({ form: {}, list })

/** A server that keeps one design, as it came. */
function serve(formcontrols = '', btnstatus = '') {
  // `stamp` grows by one with each save, `saves` counts them, and `newid` is the id that came with
  // the last one.
  const stored = { formcontrols, btnstatus, stamp: 1, saves: 0, newid: undefined as unknown }
  const server = {
    stored,
    /** The next answer does not arrive; "request" loses the question too. */
    loses: '' as '' | 'answer' | 'request',
    answer(name: string, params: Record<string, unknown> = {}): unknown {
      if (name === 'sysrun_logininfo') return { bsuc: 1, result: { opercode: 'sheji' } }
      if (name === 'sysrun_getcss') return ''
      if (name === 'vue_getdesignmodel') {
        // The stamp goes beside the design and as text, which is how it comes back with a save.
        const { stamp, ...result } = stored
        return { bsuc: true, result, stamp: String(stamp) }
      }
      // Refuses a save that was made from an older state. One without a stamp passes, and so does
      // one that carries the id of the last stored save, as it only repeats that one.
      if (params.stamp && params.stamp !== String(stored.stamp) && params.newid !== stored.newid) {
        return {
          bsuc: false,
          msg: '已被修改',
          changed: { stamp: String(stored.stamp), person: '李', time: '9:00' },
        }
      }
      Object.assign(stored, {
        formcontrols: params.formctl,
        btnstatus: params.btnstatus,
        newid: params.newid,
      })
      stored.saves++
      // The first save of a test turns stamp 1 into "2".
      return { bsuc: true, msg: '', stamp: String(++stored.stamp) }
    },
  }
  vi.mocked(callOperation).mockImplementation(async (name, params) => {
    const { loses } = server
    if (name !== 'vue_savedesignmodel' || !loses) return server.answer(name, params)
    // Only one save is lost; the next one gets through unless a test sets this again.
    server.loses = ''
    // With "answer" the design is stored before the error, with "request" it isn't. The page sees
    // the same error in both cases.
    if (loses === 'answer') server.answer(name, params)
    throw new TransportError('lost')
  })
  return server
}

async function open() {
  const designer = createDesigner(formDesigner, 'order')
  await designer.openDesign()
  return designer
}

beforeEach(() => {
  vi.clearAllMocks()
  // Keeps faults that the tests bring about out of the output.
  vi.spyOn(console, 'error').mockReturnValue()
})

test('opening and saving adds only what designs lack', async () => {
  // The settings called `odd` and `more` are ones that no code knows. They have to come through a
  // save unchanged, even where the value is null.
  const design = { form: { odd: [1], css: 'a{}' }, list: [{ type: 'text', odd: null }], more: { kept: true } }
  const server = serve(JSON.stringify(design))
  const designer = await open()
  expect([designer.loadState, designer.isUnsaved]).toEqual(['ok', false])
  await designer.Jsonclick()
  // Only the form gains settings, its buttons and its watermark. The text control is stored
  // without any addition, not even a key.
  expect(JSON.parse(server.stored.formcontrols)).toEqual({
    ...design,
    form: {
      ...design.form,
      toolbtns: [],
      water: { show: false, fontsize: '16px', width: 100, height: 60, text: '防伪水印' },
    },
  })
})

test.each([
  ['a text that is no design', '{"list":'],
  ['a record without controls', '{"form":{}}'],
  ['what came without a text', undefined],
])('%s is not saved over by an empty page, and by another one only when confirmed', async (_name, text) => {
  const server = serve(text)
  // Passing undefined to `serve` would bring in its default, an empty text, so the property has to
  // be removed afterwards.
  if (text === undefined) Reflect.deleteProperty(server.stored, 'formcontrols')
  const designer = await open()
  expect([designer.loadState, Boolean(designer.loadFault)]).toEqual(['failed', true])
  await designer.Jsonclick()
  // With no controls on the page there is nothing worth asking about: the save is dropped without
  // a question.
  expect(confirmRisk).not.toBeCalled()

  designer.controls.list.push(button('save'))
  // The first question is refused, so nothing is stored yet.
  vi.mocked(confirmRisk).mockResolvedValueOnce(false)
  await designer.Jsonclick()
  expect(server.stored.saves).toBe(0)
  await designer.Jsonclick()
  await designer.Jsonclick()
  expect(server.stored.saves).toBe(2)
  // Three presses, two questions: the first is refused, the second is agreed to, and the third no
  // longer asks because the stored design is now this page's own.
  expect(confirmRisk).toBeCalledTimes(2)
})

test('each save says in one message which fields are never stored', async () => {
  // Seven names are more than a message lists, and their angle brackets show whether names are
  // escaped.
  const fields = Array.from({ length: 7 }, (_, index) => ({ type: 'text', field: `<x${index}>` }))
  const server = serve(JSON.stringify(designOf({ type: 'text', field: 'a' }, ...fields)))
  const designer = await open()
  await designer.Jsonclick()
  // As long as the data sets aren't known, no field can be said to be missing from them.
  expect(toast.warning).not.toBeCalled()
  // The head knows only `a`, so the seven others are stored nowhere.
  const head = { bhead: '1', fields: [{ type: 'text', field: 'a' }] }
  designer.setDataList([{ modeltype: 'datamodel', modelcode: 'm', list: [head] }])
  await designer.Jsonclick()
  expect(server.stored.saves).toBe(2)
  // Five names and then the number of all. The opening brackets are escaped, so a name can't
  // become markup in the message.
  const named = '&lt;x0>、&lt;x1>、&lt;x2>、&lt;x3>、&lt;x4> … (7)'
  expect(toast.warning).toHaveBeenCalledExactlyOnceWith(`字段 ${named} 不在数据模型中，不会保存`, 6000)
  designer.scope.stop()
})

test('a save names the buttons that are new among those with rights', async () => {
  // Only the first button has rights when the design is opened.
  const states = [{ target: 'save', btnauth: '1' }]
  serve(JSON.stringify(designOf(button('save'), button('del', '删除'))), JSON.stringify(states))
  const designer = await open()
  await designer.Jsonclick()
  // The button with rights had them before, so there is nothing new to tell.
  expect(toast.note).not.toBeCalled()
  // The rows stand in the order of the buttons, so this is the one of `del`.
  Object.assign(designer.btnstatus[1] ?? {}, { btnauth: '1' })
  await designer.Jsonclick()
  await designer.Jsonclick()
  // Two more saves, one note: after the first of them `del` is no longer new.
  expect(toast.note).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('按钮 删除 只有'), 6000)
  designer.scope.stop()
})

test('a save names once what people had to fill in and no longer can', async () => {
  // Required, unless `more` brings other options.
  const input = (field: string, more: object = {}) => ({
    ...{ type: 'text', field, title: field, options: { required: true }, ...more },
  })
  const lines = (...fields: string[]) => ({
    type: 'table',
    datasource: 'Lines',
    cols: fields.map((field) => ({ field, label: field, coltype: '', edittype: 'text', editable: true })),
  })
  // Each field is named after what becomes of it, or after what fills it once it is gone from the
  // page.
  const fields = ['deleted', 'hidden', 'boxed', 'phone', 'kept', 'maker', 'preset', 'scripted', 'referred']
  const optional = input('optional', { options: {} })
  serve(JSON.stringify(designOf(...fields.map((field) => input(field)), optional, lines('size', 'unit'))))
  const designer = await open()
  // `given` lists the fields that the data model fills by itself, here `maker` in the head.
  const table = (bhead: string, given: string[]) => ({ bhead, modelcode: 'lines', given, fields: [] })
  const list = [table('1', ['maker']), table('-1', [])]
  designer.setDataList([{ modeltype: 'datamodel', modelcode: 'm', list }])
  // A script that writes the field makes up for its missing input.
  designer.controls.form.aftervoucherinit = 'this.data.scripted = 1'
  // `deleted` simply has no successor. `boxed` is visible itself but stands in a hidden layout.
  // `preset` is hidden with a default value, and `referred` is brought by the reference in `kept`,
  // so neither of these two is lost.
  designer.controls.list = [
    input('hidden', { visible: false }),
    { type: 'layout', visible: false, cols: [{ items: [input('boxed')] }] },
    input('phone', { mobilehidden: 1 }),
    input('kept', { type: 'refer', options: { referfield: 'a', retfield: 'referred' } }),
    input('preset', { visible: false, options: { defaultValue: '1' } }),
    lines('size'),
  ]
  await designer.Jsonclick()
  await designer.Jsonclick()
  // Other warnings may come with the same save, so only those with these words are counted.
  const told = vi.mocked(toast.warning).mock.calls.filter(([text]) => String(text).includes('原为必填'))
  // Four fields of the head and the column `unit`, told once although there were two saves.
  // `optional` is gone too, but nobody had to fill it in.
  expect(told).toEqual([
    ['deleted、hidden、boxed、phone、unit 原为必填，现已删除或隐藏，新单据会缺少这些内容', 6000],
  ])
  designer.scope.stop()
})

test('a save names once what people can no longer press or fill in', async () => {
  // The key equals the name, so that a test can change one and leave the other.
  const named = (text: string, btnfun = 'custom', clickevent = '') => ({
    ...{ type: 'button', key: text, name: text, text, btnfun, clickevent },
  })
  // These four stay usable in the new design, each in another way.
  const kept = [named('新增', 'add'), named('放弃', 'giveup'), named('复制'), named('打印')]
  const [add, giveUp, copy, print] = kept
  const edit = named('修改', 'edit')
  const memo = { type: 'text', field: 'memo', title: '备注', options: {} }
  const choices = ['急用', '普通'].map((label) => ({ label, value: label }))
  const kind = { type: 'select', field: 'kind', title: '类别', options: { options: choices } }
  // The same choices under another field; this input will be removed as a whole.
  const other = { ...kind, field: 'other', title: '其他' }
  const column = { label: '数量', field: 'count', coltype: '', edittype: 'number', editable: true }
  const lines = {
    ...{ type: 'table', datasource: 'lines', addrow: true },
    cols: [column, { ...column, label: '单价', field: 'price' }],
  }
  const queried = { ...kind, field: 'queried' }
  // The order here is also the order of the names in the message.
  const gone = [edit, named('提交', 'commit'), queried, other, named('导出'), kind, memo, lines]
  serve(JSON.stringify(designOf(...kept, ...gone)))
  const designer = await open()
  designer.setDataList([])
  // A new text or key alone loses nothing, nor does a custom script that calls what the button did
  // before. A button that keeps its name but gets another function counts as lost, as 修改 does.
  // `queried` takes its choices from a data set now, so the old ones aren't missed.
  designer.controls.list = [
    { ...add, text: '开单', key: 'a' },
    { ...giveUp, btnfun: 'custom', clickevent: 'await this.form.giveUp()' },
    { ...copy, key: 'b' },
    { ...print, text: '打印单据' },
    { ...edit, text: '弃审', btnfun: 'unvery' },
    { ...named('导出'), visible: false },
    { ...memo, title: '说明', options: { breadonly: true } },
    { ...kind, options: { options: choices.slice(1) } },
    { ...queried, options: { ...queried.options, bremote: true, datasource: 'kinds' } },
    { ...lines, addrow: false, cols: [{ ...column, visible: false }, ...lines.cols.slice(1)] },
  ]
  await designer.Jsonclick()
  await designer.Jsonclick()
  const told = vi.mocked(toast.warning).mock.calls.filter(([text]) => String(text).includes('不能再使用'))
  // Of `kind` only the removed choice is named. The five names shown are followed by the locked
  // memo, the rows that can't be added any more and the hidden column, which makes eight.
  const names = '修改、提交、其他、导出、类别.急用 … (8)'
  expect(told).toEqual([[`${names} 已删除、隐藏、锁定或改作他用，用户不能再使用或填写`, 6000]])
  designer.scope.stop()
})

test('the designer reads what a data set leaves behind that another one has renamed meanwhile', async () => {
  // The grid is bound to `sums`, which is still there when the page reads its data sets first.
  serve(JSON.stringify(designOf({ type: 'table', name: 'bells', title: '钟', datasource: 'sums' })))
  const designer = await open()
  const query = (modelcode: string): DataModelEntry => ({ modeltype: 'userdef', modelcode, list: [] })
  designer.setDataList([query('sums')])
  // Stands for a fresh reading in which `sums` has become `totals`. The answer true says that
  // something was read.
  designer.readDataSets = async () => {
    designer.setDataList([query('totals')])
    return true
  }
  await designer.Jsonclick()
  const lost = '钟 的数据集不在此设计中，不会有数据，请在“数据集管理”中添加'
  // The message may come after the save has ended, so it is waited for.
  await vi.waitFor(() => expect(toast.warning).toHaveBeenCalledWith(lost, 6000))
  // A message that is taken back can't be shown at once.
  await designer.Jsonclick()
  // The data set is still missing at the second save, so the message has to stay.
  expect(takeBack).not.toBeCalled()
  designer.scope.stop()
})

test('a new design gives its title to the tab that it was opened in, a stored one leaves the tab alone', async () => {
  const nameTab = vi.fn()
  // Only the one function that this test needs; the cast covers the rest.
  window.framehost = { nameTab } as Partial<FrameHost> as FrameHost
  serve()
  // Nothing is stored at first, so the first round opens a new design. The second round opens what
  // the first has saved.
  for (const title of ['入库单', '出库单']) {
    const designer = await open()
    designer.controls.form.title = title
    await designer.Jsonclick()
  }
  // The window is shared by the tests of the file, so the others must not find this host.
  delete window.framehost
  // 出库单 is saved as well, but by a design that already existed.
  expect(nameTab).toHaveBeenCalledExactlyOnceWith(window, '入库单')
})

test('a lost save keeps the changes and their guard, and can be repeated', async () => {
  const server = serve(JSON.stringify(designOf()))
  const designer = await open()
  // The middle save does reach the server, and only its answer is lost. The page can't know that
  // and has to keep its changes in all three rounds.
  for (const loses of ['request', 'answer', 'request'] as const) {
    designer.controls.list.push(button('save'))
    designer.touch()
    server.loses = loses
    await designer.Jsonclick()
    expect([designer.isUnsaved, holdsUnsaved(window)]).toEqual([true, true])
  }
  designer.controls.list.push(button('add'))
  // Two presses at once make one save, and after it the guard is released.
  await Promise.all([designer.Jsonclick(), designer.Jsonclick()])
  expect([designer.isUnsaved, holdsUnsaved(window)]).toEqual([false, false])
  // The design there is what this page had sent itself.
  expect(confirmRisk).not.toBeCalled()
  // One for the save whose answer was lost, one for the last. The two lost requests never arrived.
  expect(server.stored.saves).toBe(2)
  // Three buttons from the loop and the one added after it.
  expect(JSON.parse(server.stored.formcontrols).list).toHaveLength(4)
})

test('what is edited during a save is stored by another press, and a second press alone saves nothing', async () => {
  const server = serve(JSON.stringify(designOf()))
  const designer = await open()
  // Not awaited, so that the following lines run while the save is under way.
  const saving = designer.Jsonclick()
  await nextTick()
  // Nothing has changed since the first press, so this one must not lead to a save.
  void designer.Jsonclick()
  designer.controls.list.push(button('late'))
  designer.touch()
  // Now there is a change, and this press has to store it once the running save is over.
  void designer.Jsonclick()
  // Waiting for the first press is enough: it ends only after the save that follows it.
  await saving
  expect([server.stored.saves, designer.isUnsaved]).toEqual([2, false])
  expect(server.stored.formcontrols).toContain('late')
  designer.scope.stop()
})

test('what somebody else has saved meanwhile is replaced only when confirmed', async () => {
  const server = serve(JSON.stringify(designOf()))
  // Both pages start from the same stamp, so whichever saves second is behind.
  const [mine, theirs] = [await open(), await open()]
  theirs.controls.list.push(button('theirs'))
  await theirs.Jsonclick()

  mine.controls.list.push(button('mine'))
  mine.touch()
  // Refusing must leave the other person's design in place and one's own changes unsaved.
  vi.mocked(confirmRisk).mockResolvedValueOnce(false)
  await mine.Jsonclick()
  expect(server.stored.formcontrols).toContain('theirs')
  expect(mine.isUnsaved).toBe(true)
  // Asked again and agreed to, the save replaces what `theirs` had stored.
  await mine.Jsonclick()
  expect(server.stored.formcontrols).toContain('mine')
  await mine.Jsonclick()
  // The third save doesn't ask, because the page now knows the stamp of its own save.
  expect(confirmRisk).toBeCalledTimes(2)
  for (const { scope } of [mine, theirs]) scope.stop()
})

test('button states that somebody else has saved count too, though the controls are the same', async () => {
  const server = serve(JSON.stringify(designOf(button('save'))))
  const [mine, theirs] = [await open(), await open()]
  // Changes a state and no control, so the text of the controls is stored as it was.
  Object.assign(theirs.btnstatus[0] ?? {}, { save: '1' })
  await theirs.Jsonclick()
  vi.mocked(confirmRisk).mockResolvedValueOnce(false)
  await mine.Jsonclick()
  // The one save is that of `theirs`. The other page asked, was refused and stored nothing.
  expect([server.stored.saves, vi.mocked(confirmRisk).mock.calls.length]).toEqual([1, 1])
  for (const { scope } of [mine, theirs]) scope.stop()
})

test('the state rows follow the buttons, wherever these stand', async () => {
  // The first row belongs to no button. The second has an outdated text and no entry for `save`
  // itself.
  const rows = [
    { target: 'gone', save: '1' },
    { target: 'save', targettext: 'old', btnauth: '1', gone: '1', add: '1' },
  ]
  // One button stands deep in the header of a container and counts like any other; the one without
  // a name further down gets no row.
  const inner = { type: 'container', headeritems: [{ type: 'btngroup', cols: [button('add')] }] }
  serve(JSON.stringify(designOf(button('save', '保存'), inner, { type: 'button' })), JSON.stringify(rows))
  const designer = await open()
  // A row that is found keeps its own entries, even the one for the missing button `gone`. Its
  // text is brought up to date, and what it lacks is added as "0".
  const save = {
    target: 'save',
    targettext: '保存',
    targetfun: 'save',
    btnauth: '1',
    gone: '1',
    add: '1',
    save: '0',
  }
  // A button without a stored row gets a new one with "0" for each named button.
  const add = { target: 'add', targettext: 'add', targetfun: 'add', save: '0', add: '0' }
  expect(designer.btnstatus).toEqual([save, add])

  const [first] = designer.controls.list
  // Nothing is selected here, so no follower carries the old row over to the new name.
  if (first) Object.assign(first, { name: 'keep', text: '保留' })
  designer.controls.list.push(button('del'))
  // The rows are brought up to date by the next tick, not at once.
  await nextTick()
  // `keep` starts with a new row: the rights are gone and `add` is back at "0". The row of `add`
  // survives, along with its entry for the former name `save`.
  expect(designer.btnstatus).toEqual([
    { target: 'keep', targettext: '保留', targetfun: 'save', keep: '0', add: '0', del: '0' },
    { ...add, keep: '0', del: '0' },
    { target: 'del', targettext: 'del', targetfun: 'del', keep: '0', add: '0', del: '0' },
  ])
})

test('grids and cards with rows are found outermost, blocks everywhere', async () => {
  const grid = (name: string) => ({ type: 'table', name, cols: [{ field: 'a' }] })
  // A card with rows counts as a grid itself, so the grid inside `bound` isn't listed. A layout or
  // a card without rows is only passed through. Blocks are found inside other blocks too.
  const list = [
    { type: 'layout', cols: [{ items: [grid('one')] }] },
    { type: 'card', name: 'bound', databind: 1, cols: [grid('inside')] },
    { type: 'card', cols: [grid('two')] },
    { type: 'view', name: 'block', cols: [{ type: 'view', name: 'inner' }] },
  ]
  serve(JSON.stringify(designOf(...list)))
  const { gridControls, viewsControl } = await open()
  expect(gridControls.map(({ name }) => name)).toEqual(['one', 'bound', 'two'])
  expect(viewsControl.map(({ name }) => name)).toEqual(['block', 'inner'])
})

test('a pasted control goes to the end of the list around the selected one, with keys of its own', async () => {
  const field = { type: 'text', key: 'k1', name: 'text_k1' }
  // The copied layout holds the very field that will be selected, so both of its keys exist twice
  // unless pasting renews them.
  const layout = { type: 'layout', key: 'row', cols: [{ key: 'column', items: [field] }] }
  serve(JSON.stringify(designOf(layout, { type: 'text', key: 'k2' })))
  const designer = await open()
  // Looked up anew at each call, since it has to show the list as it is in the design at that
  // moment.
  const column = () => designer.controls.list[0]?.cols?.[0]?.items ?? []

  // Nothing is selected yet, so there is no list to paste into.
  designer.pasteControl(JSON.stringify(layout))
  designer.selForm()
  // The form is selected, but it stands in no list of controls, so this is refused too.
  designer.pasteControl(JSON.stringify(layout))
  designer.doSelect(column()[0] ?? null)
  // Now the place is right and the texts are wrong: none is a record with the type of a control.
  for (const text of [
    '',
    'hello',
    '12',
    '[{"type":"text"}]',
    '{"a":1}',
    JSON.stringify(designer.controls.form),
  ])
    designer.pasteControl(text)
  // All the refused attempts have left the design as it was, without an unsaved mark.
  expect([designer.isUnsaved, column().length]).toEqual([false, 1])

  designer.pasteControl(JSON.stringify(layout))
  const pasted = column()[1]
  const inner = pasted?.cols?.[0]?.items?.[0]
  // Four different keys: the pasted layout and its field each have a new one, and the old two are
  // still in use.
  expect(new Set([pasted?.key, inner?.key, 'k1', 'row']).size).toBe(4)
  // A name that was made from the key changes along with it.
  expect(inner?.name).toBe(`text_${inner?.key}`)
  // The selection must be the object in the list, not the parsed copy, or edits in the panel would
  // pass the canvas by.
  expect([designer.selected === pasted, designer.isUnsaved]).toEqual([true, true])
  designer.scope.stop()
})

// Each case changes the lists directly, without `removeControl`, and names the key of what is
// selected afterwards. A column can't be selected, so the row takes over; with no holder left it
// is the form. A control that is taken out and put back elsewhere within one tick stays selected.
test.each<[string, (designer: Awaited<ReturnType<typeof open>>) => unknown, string]>([
  ['its list', ({ controls }) => controls.list[0]?.cols?.[0]?.items?.splice(0), 'row'],
  ['the column around it', ({ controls }) => controls.list[0]?.cols?.pop(), 'row'],
  ['the whole design', ({ controls }) => (controls.list = []), 'form'],
  [
    'nothing, but moves',
    ({ controls }) => controls.list.push(...(controls.list[0]?.cols?.pop()?.items ?? [])),
    'a',
  ],
])('the panel never edits what has left the design with %s', async (_what, change, selected) => {
  const row = { type: 'layout', key: 'row', cols: [{ items: [{ type: 'text', key: 'a' }] }] }
  serve(JSON.stringify({ form: { key: 'form' }, list: [row] }))
  const designer = await open()
  designer.doSelect(designer.controls.list[0]?.cols?.[0]?.items?.[0] ?? null)
  // The watcher has to see the path to the selected control once before the change, as it finds
  // the remaining holder from that path.
  await nextTick()
  change(designer)
  await nextTick()
  expect(designer.selected?.key).toBe(selected)
  designer.scope.stop()
})

test('a data set that is renamed has its new code in the open design; only the stored one counts as saved', async () => {
  const grid = { type: 'table', name: 'grid', datasource: 'sales', cols: [] }
  const server = serve(JSON.stringify(designOf(grid)))
  const designer = await open()
  const renaming = { ctype: 'userdef', codes: ['sales'], others: [] } as const
  const [first] = designer.controls.list
  await nextTick()
  // A slip that is undone at the very end, after two renamings.
  if (first) first.title = '误改'
  designer.touch()
  await nextTick()
  await designer.Jsonclick()

  const { stamp } = server.stored
  // The renaming also changes the stored design, so its stamp goes from 2 to 3 without a save by
  // this page.
  server.stored.stamp++
  const stored = { before: String(stamp), stamp: String(stamp + 1) }
  designer.followDataSet({ ...renaming, from: 'sales', to: 'turnover' }, stored)
  // The stamp before the renaming is the one this page knows, so page and server still agree and
  // nothing is unsaved.
  expect([first?.datasource, designer.isUnsaved]).toEqual(['turnover', false])
  await designer.Jsonclick()
  expect(confirmRisk).not.toHaveBeenCalled()

  // Somebody else has saved the design since it was opened.
  server.stored.stamp += 2
  // The page's own save made stamp 4 and the server is now at 6. A renaming that started from 5
  // therefore shows that a save by somebody else lies between.
  const later = { before: String(server.stored.stamp - 1), stamp: String(server.stored.stamp) }
  designer.followDataSet({ ...renaming, from: 'turnover', to: 'sales', codes: ['turnover'] }, later)
  // The new code is taken over all the same, but the page no longer matches what is stored, so the
  // next save has to ask.
  expect([first?.datasource, designer.isUnsaved]).toEqual(['sales', true])
  await designer.Jsonclick()
  expect(confirmRisk).toHaveBeenCalledOnce()

  // What was a slip before the names changed is still taken back, under the new ones.
  designer.steps.undo()
  // Only the title goes back. Had the step kept the old code, the grid would now point to a data
  // set that no longer exists under it.
  expect([first?.datasource, first?.title]).toEqual(['sales', undefined])
})

test('a search button goes on naming its list while somebody types another name', async () => {
  const grid = (name: string) => ({ type: 'table', name, cols: [] })
  const search = (gridconfig: string) => ({ type: 'searchbutton', gridconfig })
  // Two lists and a search button for each, where one name is the beginning of the other.
  serve(JSON.stringify(designOf(grid('a'), grid('ab'), search('a'), search('ab'))))
  const designer = await open()
  const [first] = designer.controls.list
  designer.doSelect(first ?? {})
  // On the way from `a` to `abc` the name is `ab` for a moment, like that of the second list. No
  // tick passes in between, so the followers have to act at once.
  for (const name of ['ab', 'abc']) if (first) first.name = name
  // The buttons to change were chosen when the list was selected. The one that names `ab` isn't
  // among them and keeps its list.
  expect(designer.controls.list.map(({ gridconfig }) => gridconfig)).toEqual([
    undefined,
    undefined,
    'abc',
    'ab',
  ])
})

test('the designer reads what no formula and no reference fills any more', async () => {
  // Both may stay empty, so the warning about required fields isn't involved.
  const [price, sum] = ['price', 'sum'].map((field) => ({
    field,
    label: field,
    coltype: '',
    allownull: true,
  }))
  const lines = (...cols: ControlDescriptor[]) => ({
    type: 'table',
    name: 'lines',
    datasource: 'lines',
    cols,
  })
  // The same column, filled by a formula.
  const reckoned = { ...sum, formula: '{price}*2' }
  serve(JSON.stringify(designOf(lines({ ...price }, reckoned))))
  const designer = await open()
  designer.setDataList([
    {
      modeltype: 'datamodel',
      modelcode: 'm',
      list: [{ bhead: '-1', modelcode: 'lines', given: [], fields: [] }],
    },
  ])
  // A script of the form still reads `sum`, so it matters that something fills it.
  designer.controls.form.headChange = "this.data.total = this.columnSum('lines', 'sum')"
  const told = () =>
    vi.mocked(toast.warning).mock.calls.filter(([text]) => String(text).includes('原由公式或参照自动填入'))
  // A hidden column goes on reckoning, so nothing is lost yet.
  designer.controls.list = designOf(lines({ ...price }, { ...reckoned, visible: false })).list
  await designer.Jsonclick()
  expect(told()).toEqual([])
  // Now the column is gone, and its formula with it.
  designer.controls.list = designOf(lines({ ...price })).list
  await designer.Jsonclick()
  expect(told()).toHaveLength(1)
  // The column `sum` comes back without its formula, and a reference brings the fields in
  // `retfield`.
  const customer = (retfield: string) =>
    designOf({ type: 'refer', field: 'code', options: { retfield } }, lines({ ...price }, { ...sum })).list
  // The first save brings `name` in by the reference, the second takes it away again.
  for (const retfield of ['code,name', 'code']) {
    designer.controls.list = customer(retfield)
    await designer.Jsonclick()
  }
  // `sum` was told once and isn't repeated by the later saves; `name` is told when the reference
  // stops bringing it.
  expect(told().map(([text]) => String(text).split(' ')[0])).toEqual(['sum', 'name'])
  expect(told()[0]?.[0]).toMatch(/^sum /)
})

test('scripts go on naming a list that gets another name, and leave alone what else is called so', async () => {
  // Two calls that name a list and one dialog whose name happens to be `a`. That last one is
  // fixed, so a rename that reached it would show in the comparison.
  const script = (name: string) =>
    `this.form.doExportList('${name}'); this.form.tbrefs.${name}.doExport(); this.form.showDialog({ name: 'a' })`
  const print = { type: 'button', name: 'p', clickevent: script('a') }
  serve(
    JSON.stringify(designOf({ type: 'table', name: 'a', cols: [] }, { type: 'table', name: 'ab' }, print)),
  )
  const designer = await open()
  const [first, , button] = designer.controls.list
  designer.doSelect(first ?? {})
  // `ab` belongs to the other table and is passed over, `abc` is written in place of `a`, and an
  // empty name can't stand in a script and changes nothing.
  for (const name of ['ab', 'abc', '']) if (first) first.name = name
  // The scripts keep the last name that could be written, not the one the control ends up with.
  expect(button?.clickevent).toBe(script('abc'))
})

test('a save by key stores what a field of the panel tells only when it is left', async () => {
  const server = serve(JSON.stringify(designOf({ type: 'text', field: 'before' })))
  const designer = await open()
  const field = document.createElement('input')
  document.body.append(field)
  // Like a field of the panel that hands over its text only when the focus leaves it.
  field.addEventListener('blur', () => {
    Object.assign(designer.controls.list[0] ?? {}, { field: 'typed' })
    designer.touch()
  })
  // The field has the focus when the save begins, as it does when somebody saves by key while
  // typing.
  field.focus()
  await designer.Jsonclick()
  // The save has to make the field give up the focus before it reads the design; otherwise
  // `before` would be stored.
  expect(server.stored.formcontrols).toContain('typed')
  // The blur marks the design as unsaved, and the same save still covers that change.
  expect(designer.isUnsaved).toBe(false)
  field.remove()
})
