// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { show } from '@/components/formitem/item/testing'
import { createDesigner } from '../core/create-designer'
import { formDropRules } from '../core/drop'
import { formDesigner } from '../core/kind'
import { exeCommandCopyText } from '@/lib/format/clipboard'
import { toast } from '@/lib/messages'
import { addControl } from './add'
import { takeIn } from './canvas'
import ControlCanvas from './ControlCanvas.vue'

// Both modules are mocked, so the tests can ask which messages and which clipboard text the canvas
// produced.
vi.mock('@/lib/messages')
vi.mock('@/lib/format/clipboard')
// A request from the canvas would end in this rejection instead of reaching a server.
vi.mock('@/lib/request/operation', () => ({
  callOperation: () => Promise.reject(new Error('The canvas asks for nothing')),
}))

beforeEach(() => {
  Element.prototype.scrollIntoView = () => undefined
})

/**
 * The designer, the drawn component and the returned list are one reactive array, so a test sees
 * what the canvas changes and the canvas sees what a test changes.
 */
function draw(...list: ControlDescriptor[]) {
  const designer = createDesigner(formDesigner, 'f')
  designer.controls.list = reactive(list)
  const page = show(designer, ControlCanvas, { list: designer.controls.list })
  const canvas = page.querySelector<HTMLElement>('.control-canvas')
  const press = async (key: string, more: KeyboardEventInit = {}) => {
    canvas?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, ...more }))
    // Two ticks, because removing a control waits for one before it takes the control away and for
    // another before it reports back.
    await nextTick()
    await nextTick()
  }
  // Looked up anew at each call, since elements come and go. The order is that of the page, so a
  // container comes before what it holds.
  const items = () => [...page.querySelectorAll<HTMLElement>('.canvas-item')]
  return { designer, page, press, items, list: designer.controls.list }
}

test('drawing and selecting leave bare controls as they are, and typing writes the default value alone', async () => {
  // A function, so that the comparison uses fresh objects and not the ones the canvas may have
  // written to.
  const bare = () => [
    { type: 'text', key: 'a', field: 'a', title: '文本', isfilter: true },
    { type: 'nosuchtype', key: 'b' },
    { type: 'layout', key: 'c', cols: [{ span: 12 }, { span: 12 }] },
    { type: 'tabpanel', key: 'd', cols: [{ name: 'x' }] },
  ]
  const { designer, page, items, list } = draw(...bare())
  for (const item of items()) item.click()
  await nextTick()
  expect(list).toEqual(bare())
  // Each click moves the selection on, so the copy button is left on the last item alone.
  expect(page.querySelectorAll('.widget-view-copy')).toHaveLength(1)
  expect(designer.isUnsaved).toBe(false)

  const input = page.querySelector('input')
  if (!input) throw new Error('There is no input')
  input.value = '7'
  input.dispatchEvent(new Event('input', { bubbles: true }))
  input.dispatchEvent(new Event('change', { bubbles: true }))
  // The options are created for this one value, which stays the text '7'.
  expect(list[0]).toEqual({ ...bare()[0], options: { defaultValue: '7' } })
  // The value belongs to the design; the record behind the field stays empty.
  expect([designer.isUnsaved, designer.data.a]).toEqual([true, undefined])
})

test('a copy stands before its source and shares no key with it', async () => {
  const { items, press, list } = draw({
    type: 'layout',
    key: 'a',
    name: 'row',
    cols: [{ items: [{ type: 'text', key: 'b', name: 'mine' }] }],
  })
  items()[0]?.click()
  await press('d', { ctrlKey: true })
  const [copy, source] = list
  expect(source).toMatchObject({ key: 'a', name: 'row' })
  // The clipboard gets the source, with its old keys and names, and not the copy.
  expect(exeCommandCopyText).toHaveBeenCalledWith(JSON.stringify(source))
  const inner = copy?.cols?.[0]?.items?.[0]
  expect([copy?.key, inner?.key]).not.toContain(undefined)
  // Names chosen by hand are not carried over: both become the type and the new key.
  expect(copy?.name).toBe(`layout_${copy?.key}`)
  expect(inner?.name).toBe(`text_${inner?.key}`)
  expect(new Set(['a', 'b', copy?.key, inner?.key]).size).toBe(4)
})

test('what belongs together does so in a copy, and after a cut; copied uploads have files of their own', async () => {
  const search = { type: 'searchbutton', key: 's', name: 's', gridconfig: 'orders' }
  const grid = { type: 'table', key: 'g', name: 'orders', cols: [] }
  const upload = { type: 'upload', key: 'u', name: 'u', options: { classcode: '01' } }
  const { designer, items, press, list } = draw({ type: 'view', key: 'v', cols: [search, grid, upload] })
  items()[0]?.click()
  await press('d', { ctrlKey: true })
  const [copy = {}, source = {}] = list
  // The search button finds its grid by name, so its reference has to follow the grid's new name.
  // Left at 'orders', the copied button would search the source's grid.
  expect(copy.cols?.[0]?.gridconfig).toBe(copy.cols?.[1]?.name)
  // The source still holds '01', so the copy takes the next free number, and a note tells the
  // designer.
  expect(copy.cols?.[2]?.options?.classcode).toBe('02')
  expect(String(vi.mocked(toast.note).mock.lastCall?.[0])).toMatch(/02$/)
  expect(source.cols).toMatchObject([search, grid, upload])

  // Scripts know it by its name, which it keeps on the page. While it is dragged there, it stands in both lists.
  list.push(source.cols?.[1] ?? {})
  takeIn(designer, list[2] ?? {}, formDropRules.page)
  expect(list[2]?.name).toBe('orders')

  const text = JSON.stringify(list.pop())
  // With the grid gone from the page and from the view, the text is all that is left of it, as
  // after a cut.
  source.cols?.splice(1, 1)
  designer.doSelect(source.cols?.[0] ?? {})
  designer.pasteControl(text)
  expect(source.cols?.[0]?.gridconfig).toBe(designer.selected?.name)
  // The pasted grid got a new name, which shows that the line above compares a changed reference
  // and not the old 'orders'.
  expect(text).not.toContain(designer.selected?.name)
})

test('a button keeps its states and its protection under another name, elsewhere, as a copy and after a cut', async () => {
  const button = (name: string) => ({ type: 'button', key: name, name, btnfun: name })
  const row = { type: 'layout', key: 'row', cols: [{ items: [button('del'), button('add')] }] }
  const { designer, press, items, list } = draw(row)
  await nextTick()
  // The first record belongs to 'del', the second to 'add'. Each is given a state under the
  // other's name, so a rename has to reach the records of both.
  Object.assign(designer.btnstatus[0] ?? {}, { btnauth: '1', add: '1' })
  Object.assign(designer.btnstatus[1] ?? {}, { del: '1' })
  const del = list[0]?.cols?.[0]?.items?.[0] ?? {}
  // Gives the button's own protection, its state under 'add', and the state that 'add' holds under
  // its name.
  const statesOf = (name = '') => {
    const [own, add] = [name, 'add'].map((one) => designer.btnstatus.find(({ target }) => target === one))
    return [own?.btnauth, own?.add, add?.[name]]
  }

  items()[1]?.click()
  // The names on the way are the hard ones: none, one that the other button already has, and one
  // that begins with it. The states have to come through all of them.
  for (const name of ['', 'add', 'address', 'remove']) {
    del.name = name
    await nextTick()
  }
  expect(statesOf('remove')).toEqual(['1', '1', '1'])
  // No state may stay behind under a name that the button has given up.
  expect(designer.statesText()).not.toMatch(/"(del|address)":/)
  await press('ArrowLeft', { altKey: true })
  expect(list[1]?.name).toBe('remove')
  expect(statesOf('remove')).toEqual(['1', '1', '1'])

  const text = JSON.stringify(list[1])
  designer.pasteControl(text)
  await nextTick()
  expect(statesOf(designer.selected?.name as string)).toEqual(['1', '1', '1'])
  // Removes the moved button and its copy, so the next paste finds no source on the page.
  list.splice(1)
  await nextTick()
  designer.doSelect(list[0] ?? {})
  designer.pasteControl(text)
  await nextTick()
  // One record for 'add' and one for the pasted button: those of the removed two are gone.
  expect(designer.btnstatus).toHaveLength(2)
  expect(statesOf(designer.selected?.name as string)).toEqual(['1', '1', '1'])
})

test('keys move a control within its list, out of its container and into a column that has no list yet', async () => {
  const { items, press, list } = draw(
    { type: 'layout', key: 'row', cols: [{ span: 24 }] },
    { type: 'text', key: 'a', name: 'a' },
    { type: 'text', key: 'b', name: 'b' },
  )
  const alt = { altKey: true }
  items()[1]?.click()
  await press('ArrowDown', alt)
  expect(list.map(({ key }) => key)).toEqual(['row', 'b', 'a'])
  // Brings the control back next to the row, whose column then takes it in and gets its list of
  // items.
  await press('ArrowUp', alt)
  await press('ArrowRight', alt)
  expect(list.map(({ key }) => key)).toEqual(['row', 'b'])
  expect(list[0]?.cols?.[0]?.items).toMatchObject([{ key: 'a', name: 'a' }])
  await press('ArrowLeft', alt)
  expect(list.map(({ type }) => type)).toEqual(['layout', 'text', 'text'])
  // The emptied column keeps its list.
  expect(list[0]?.cols?.[0]?.items).toEqual([])
})

test('what is added without a mouse is selected and named, behind whatever it does not belong into', () => {
  const group = { type: 'btngroup', key: 'g', cols: [{ type: 'button', key: 'b' }] }
  const row = { type: 'layout', key: 'row', cols: [{ items: [group, { type: 'text', key: 't' }] }] }
  const { designer, list } = draw(row, { type: 'text', key: 'last' })
  const inRow = () => list[0]?.cols?.[0]?.items?.map(({ type }) => type)
  // Starts at the innermost control: a button in a group in a column.
  designer.doSelect(list[0]?.cols?.[0]?.items?.[0]?.cols?.[0] ?? null)

  for (const type of ['number', 'date']) {
    addControl(designer, { type })
    expect(designer.selected).toMatchObject({ type, name: expect.stringContaining(`${type}_`) as string })
  }
  // The group doesn't take a number, so it lands behind the group. It is then selected, and the
  // date follows it.
  expect(inRow()).toEqual(['btngroup', 'number', 'date', 'text'])
  designer.pasteControl('{"type":"container"}')
  // The row doesn't take a container either, so it goes one level further out, behind the row and
  // before the last text.
  expect(list.map(({ type }) => type)).toEqual(['layout', 'container', 'text'])
  expect(designer.selected).toMatchObject({ type: 'container', name: expect.any(String) as string })
  expect(toast.warning).not.toBeCalled()
})

test('each upload from the palette has files of its own, and stored ones keep theirs', () => {
  const upload = { type: 'upload', options: { classcode: '01' } }
  const { designer, list } = draw({ ...upload, key: 'a' }, { ...upload, key: 'b' })
  addControl(designer, upload)
  // The entry itself still says '01', because addControl puts in a copy. '01' and '02' are taken
  // by now, so this one gets '03'.
  addControl(designer, upload)
  expect(list.map(({ options }) => options?.classcode)).toEqual(['01', '01', '02', '03'])
})

test('a deletion selects what held the control, at the end the settings', async () => {
  // Removal asks through window.confirm and goes on only when the answer is true.
  vi.stubGlobal('confirm', () => true)
  const row = { type: 'layout', key: 'row', cols: [{ items: [{ type: 'text', key: 'a' }] }] }
  const { designer, press, items } = draw(row)
  items()[1]?.click()
  await press('Delete')
  expect(designer.selected?.key).toBe('row')
  await press('Delete')
  // With nothing left to hold the selection, it falls to the settings of the form.
  expect([designer.selected, items().length]).toEqual([designer.controls.form, 0])
  vi.unstubAllGlobals()
})
