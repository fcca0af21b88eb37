// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import type { Panel } from '@/components/designer/panel/panel'
import type { Target } from '@/components/designer/panel/rows'
import { newItem } from './controls/menu/design/items'
import { newPane } from './controls/tabpanel/design'
import { findDesign } from './design'

// Gaps are not filled: with 'pan_1' and 'pan_3' taken the next name is 'pan_4', not 'pan_2'.
test('a new tab has a name of its own', () => {
  const names = (...taken: string[]) => newPane(taken.map((name) => ({ name }))).name
  expect(names()).toBe('pan_1')
  expect(names('pan_1', 'pan_2')).toBe('pan_3')
  expect(names('pan_1', 'pan_3')).toBe('pan_4')
})

// A new code need not follow the highest one: beside 'menu2' and 'menu5' it is 'menu3'. The
// submenu gets 'submenu2' although its own list is empty, so codes under other entries of the menu
// count too.
test('a new item of a menu has a code of its own, on both of its levels', () => {
  const menu: Target[] = [{ code: 'menu2', options: [{ code: 'submenu1' }] }, { code: 'menu5' }]
  expect(newItem('menu', menu, menu).code).toBe('menu3')
  expect(newItem('submenu', [], menu).code).toBe('submenu2')
  menu.push({ code: 'menu3' })
  expect(newItem('menu', menu, menu).code).toBe('menu4')
})

// Only the first case expects a change. If the row were not found, the optional calls would do
// nothing and that case alone would fail.
test.each([
  ['inline-block', '100%', '200px'],
  ['inline-block', '300px', '300px'],
  ['block', '100%', '100%'],
])('a display block that becomes %s and is %s wide is then %s wide', (display, width, expected) => {
  const block: Target = { display, width }
  // The row changes the width through the panel, so this mock has to write the value itself.
  const edit = vi.fn((target: Target, path: string, value: unknown) => (target[path] = value))
  const row = findDesign('view')?.rows?.form?.find(({ path }) => path === 'display')
  row?.afterEdit?.(block, { edit } as unknown as Panel)
  expect(block.width).toBe(expected)
})
