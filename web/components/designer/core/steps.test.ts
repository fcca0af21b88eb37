// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { takeIn } from '../canvas/canvas'
import { createDesigner } from './create-designer'
import { formDropRules } from './drop'
import { formDesigner } from './kind'

vi.mock('@/lib/messages')

test('each step is taken back and again as a whole, with what followed from it, and what was typed at once is one', async () => {
  const button = { type: 'button', key: 'b', name: 'add', btnfun: 'add' }
  const grid = { type: 'table', key: 'g', name: 'lines', cols: [{ field: 'a' }, { field: 'b' }] }
  const search = { type: 'searchbutton', key: 's', name: 's', gridconfig: 'lines' }
  const designer = createDesigner(formDesigner, 'f')
  const { form } = designer.controls
  designer.controls = {
    form,
    list: reactive([{ type: 'view', key: 'v', cols: [button, grid] }, search] as ControlDescriptor[]),
  }
  const { list } = designer.controls
  const inView = () => list[0]?.cols ?? []
  // A control is completed when it is selected.
  const filled = (_name: string, value: unknown) => (value === '' ? undefined : value)
  const state = () => JSON.parse(JSON.stringify([designer.controls, designer.btnstatus], filled)) as unknown
  // Replacing `controls` makes the history forget its steps in a watcher, which has to run before
  // the first edit.
  await nextTick()
  await nextTick()
  const box = document.body.appendChild(document.createElement('input'))
  function type(text: string) {
    box.focus()
    const typed = inView()[1]?.cols?.[0]
    if (typed) typed.label = text
    designer.touch()
  }
  const steps = [
    // Its name changes, which the search button follows.
    () => {
      // The table leaves the view for the end of the page's list, behind the search button, hence
      // `list[2]` below.
      const [moved = {}] = inView().splice(1, 1)
      list.push(moved)
      takeIn(designer, list[2] ?? {}, formDropRules.page)
    },
    () => designer.removeControl(inView()[0] ?? {}, inView()),
    () => designer.pasteControl(JSON.stringify(button)),
    () => designer.removeControl(list[0] ?? {}, list),
  ]
  const states = [state()]
  // Held to check that undoing writes into the same objects, which `restored` finds by key.
  const kept = list[1]
  // '单' and '单价' come without a blur between them and make one step; each later group follows a
  // blur and makes its own.
  for (const texts of [['单', '单价'], ['价格'], ['含税价']]) {
    for (const text of texts) {
      type(text)
      await nextTick()
    }
    box.blur()
    states.push(state())
  }
  designer.doSelect(list[1] ?? {})
  for (const step of steps) {
    step()
    await nextTick()
    await nextTick()
    states.push(state())
  }
  // The opening state, three typed titles and four steps: all eight differ, so no undo can pass by
  // changing nothing.
  expect(new Set(states.map((one) => JSON.stringify(one))).size).toBe(8)

  // Cleared so that the check after the loop shows that undoing itself marks the design as
  // unsaved.
  designer.isUnsaved = false
  // The last state is the current one, so the first undo must give the one before it.
  for (const expected of states.slice(0, -1).reverse()) {
    designer.steps.undo()
    await nextTick()
    expect(state()).toEqual(expected)
  }
  expect([list[1] === kept, designer.isUnsaved]).toEqual([true, true])
  // What has changed last is led to: a title of the table's column.
  expect(designer.selected?.name).toBe('lines')
  for (const expected of states.slice(1)) {
    designer.steps.redo()
    await nextTick()
    expect(state()).toEqual(expected)
  }
  // Nothing is left to redo, and the design has to stay as it is.
  designer.steps.redo()
  expect(state()).toEqual(states.at(-1))
})

// The numbers are the place taken from in the first view, the view put into, and the place there
// once the control is out. A change of container is found by its parent. Within one list the
// longest way counts: undoing b, c, a moves 'a' by two places and the others by one. In the last
// case 'a' and 'b' both move by one, and only being selected puts 'b' ahead.
test.each([
  ['into another container', 0, 1, 0],
  ['behind the others', 0, 0, 2],
  ['before them', 2, 0, 0],
  ['before the one above it', 1, 0, 0],
])('a control that was moved %s is selected when that is taken back', async (_, from, to, at) => {
  const text = (key: string) => ({ type: 'text', key, name: key })
  const designer = createDesigner(formDesigner, 'f')
  designer.controls.list = reactive([
    { type: 'view', key: 'v', cols: ['a', 'b', 'c'].map(text) },
    { type: 'view', key: 'w', cols: ['d', 'e'].map(text) },
  ] as ControlDescriptor[])
  await nextTick()
  await nextTick()
  const listOf = (index: number) => designer.controls.list[index]?.cols ?? []
  const [moved = {}] = listOf(0).splice(from, 1)
  listOf(to).splice(at, 0, moved)
  // The selection at the time of the undo decides between two controls that have swapped places.
  designer.doSelect(moved)
  designer.touch()
  await nextTick()
  designer.steps.undo()
  expect(designer.selected?.key).toBe(moved.key)
})
