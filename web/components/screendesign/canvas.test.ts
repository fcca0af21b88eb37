// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { createDesigner } from '@/components/designer/core/create-designer'
import { addControl } from '@/components/designer/canvas/add'
import ControlCanvas from '@/components/designer/canvas/ControlCanvas.vue'
import { layoutRows } from '@/components/designer/palette/offered'
import { show } from '@/components/formitem/item/testing'
import { toast } from '@/lib/messages'
import { screenDesigner } from './kind'

// Vitest moves this above the imports, so the designer gets the mocked toast, whose calls the
// first test can check.
vi.mock('@/lib/messages')
Element.prototype.scrollIntoView = () => undefined

const [, twoColumns = {}] = layoutRows
const label = { type: 'label', text: 'a' }
const typesIn = (list: readonly ControlDescriptor[] = []) => list.map(({ type }) => type)

test('widgets stand in rows alone, and rows on the screen alone; rows from one entry share nothing', () => {
  const designer = createDesigner(screenDesigner, 'a')
  const { controls } = designer
  // There is no row yet, so the label is refused with a warning and the list stays empty.
  addControl(designer, label)
  expect(toast.warning).toHaveBeenCalledWith('请先添加布局容器')

  addControl(designer, twoColumns, 'grid')
  addControl(designer, label)
  addControl(designer, label)
  // This row comes from the same palette entry as the first. Were the column arrays shared, the
  // two labels dropped before would show up in it too.
  addControl(designer, twoColumns, 'grid')
  expect(typesIn(controls.list)).toEqual(['layout', 'layout'])
  expect(controls.list.map(({ cols = [] }) => cols.map(({ items }) => typesIn(items)))).toEqual([
    [['label', 'label'], []],
    [[], []],
  ])
  expect(controls.list.map(({ key }) => key)).not.toContain(undefined)

  // With the first row selected, a pasted label goes to its second column, which is still empty,
  // and not onto the screen itself.
  designer.selected = controls.list[0] ?? null
  designer.pasteControl(JSON.stringify(label))
  expect(typesIn(controls.list)).toEqual(['layout', 'layout'])
  expect(typesIn(controls.list[0]?.cols?.[1]?.items)).toEqual(['label'])
})

test('when the selected row is deleted, the settings are selected', async () => {
  const designer = createDesigner(screenDesigner, 'a')
  addControl(designer, twoColumns, 'grid')
  const [row] = designer.controls.list
  const page = show(designer, ControlCanvas, { list: designer.controls.list })
  // Answers yes should the browser ask before the deletion.
  window.confirm = () => true
  designer.doSelect(row ?? null)
  // The selection must be drawn before the click, because the optional chaining would silently
  // skip a button that isn't there yet.
  await nextTick()
  page.querySelector<HTMLElement>('.widget-view-action')?.click()
  // The deletion may finish after the click has returned, so the new selection is awaited.
  await vi.waitFor(() => {
    expect(designer.selected).toBe(designer.controls.form)
  })
  expect(designer.controls.list).toEqual([])
})
