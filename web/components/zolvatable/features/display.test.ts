// @vitest-environment happy-dom
import '@/lib/test-page'
import { effectScope } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { GridColumn } from '@common/design'
import { store } from '@/lib/store'
import { keepTable } from '@/lib/translation'
import { fakeHost } from '@/components/host/testing'
import { createGrid } from '../create-grid'

// Vitest hoists this above the imports, so the grid's own modules get the mocked messages too.
vi.mock('@/lib/messages')

/**
 * 提交 is missing on purpose of the cases below: it is a code, and only its name 已提交 has a
 * translation.
 */
const english = {
  样品: 'Samples',
  通过: 'Approved',
  已提交: 'Submitted',
  甲: 'First',
  乙: 'Second',
  很多: 'Many',
}

beforeEach(() => {
  // Each pair becomes a record such as { cdes: '甲', clang1: 'First' }; choosing clang1 as the
  // language below selects that property.
  const langinfo = Object.entries(english).map(([cdes, clang1]) => ({ cdes, clang1 }))
  keepTable({ langset: [{ clangdef1: 'English' }], langinfo })
  store.set('zolva_lang', 'clang1')
})
// The store outlives a single test, so the language is taken back after each.
afterEach(() => store.set('zolva_lang', ''))

/**
 * `scripts` is spread into the config, which is how a test gives the grid a formatter. The effect
 * scope owns the computed values that the grid creates.
 */
function gridOf(column: GridColumn, scripts = {}) {
  const config = { name: 'lines', datasource: 'lines', cols: [column], ...scripts }
  const grid = effectScope().run(() =>
    createGrid({ config, griddata: [], pagetype: 'all' }, fakeHost([], {})),
  )
  if (!grid) throw new Error('There is no grid')
  return grid
}

const names = (...entries: [string, string][]) => ({
  enumarr: entries.map(([code, name]) => ({ code, name })),
})
const select = {
  editable: true,
  edittype: 'select',
  options: { options: { options: [{ value: 's', label: '样品' }] } },
} as const

// Each case has a name, column settings, the stored value and the text expected. 样品 has a
// translation, yet stays as it is where it is free text or no choice of the column.
test.each<[string, Partial<GridColumn>, unknown, unknown]>([
  ['a free text', {}, '样品', '样品'],
  ['a choice that is stored by its name', names(['通过', '通过']), '通过', 'Approved'],
  ['a choice that is stored by its code', names(['提交', '已提交']), '提交', 'Submitted'],
  ['several choices', names(['1', '甲'], ['2', '乙']), '1,2', 'First、Second'],
  ['what is no choice of the column', names(['1', '甲']), '样品', '样品'],
  ['a choice of an editor', select, 's', 'Samples'],
  [
    'a choice whose name has formats',
    names(['1', '<p class="urgent">加急</p>']),
    '1',
    '<p class="urgent">加急</p>',
  ],
  ['a formatted text', {}, '<p>1 &lt; 2</p><p>样品</p>', '1 &lt; 2\n样品'],
])('%s in another language', (_case, settings, value, shown) => {
  const grid = gridOf({ field: 'a', ...settings } as GridColumn)
  // Asks once by field name and once by column object, since both ways must give the same text.
  for (const column of ['a', grid.config.cols[0] ?? '']) {
    expect(grid.readableValue({ a: value }, column, value)).toBe(shown)
  }
})

// The stored 提交 reaches the script as its name 已提交, the script answers 很多, and that is shown as
// Many. Had the name been translated first, the comparison would fail. 通过 passes through the
// script unchanged and becomes Approved.
test('scripts know names as they were written, and what they answer is translated', () => {
  const formatter = 'return cellvalue === "已提交" ? "很多" : cellvalue'
  const grid = gridOf({ field: 'a', ...names(['提交', '已提交'], ['通过', '通过']) } as GridColumn, {
    formatter,
  })
  expect(['提交', '通过'].map((value) => grid.readableValue({}, 'a', value))).toEqual(['Many', 'Approved'])
})
