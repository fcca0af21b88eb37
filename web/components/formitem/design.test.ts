// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import type { Panel } from '@/components/designer/panel/panel'
import type { Target } from '@/components/designer/panel/rows'
import { newPane } from './controls/tabpanel/design'
import { findDesign } from './design'

test('a new tab has a name of its own', () => {
  const names = (...taken: string[]) => newPane(taken.map((name) => ({ name }))).name
  expect(names()).toBe('pan_1')
  expect(names('pan_1', 'pan_2')).toBe('pan_3')
  expect(names('pan_1', 'pan_3')).toBe('pan_4')
})

test.each([
  ['inline-block', '100%', '200px'],
  ['inline-block', '300px', '300px'],
  ['block', '100%', '100%'],
])('a display block that becomes %s and is %s wide is then %s wide', (display, width, expected) => {
  const block: Target = { display, width }
  const edit = vi.fn((target: Target, path: string, value: unknown) => (target[path] = value))
  const row = findDesign('view')?.rows?.form?.find(({ path }) => path === 'display')
  row?.afterEdit?.(block, { edit } as unknown as Panel)
  expect(block.width).toBe(expected)
})
