// @vitest-environment happy-dom
import '@/lib/test-page'
import { nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import type { FormHost } from '../host'
import { formHost } from '../testing'
import { enterFilters } from './filters'

function begun(control: ControlDescriptor, values: Record<string, unknown> = {}, urlquery = {}): unknown {
  const inputControls = [{ field: 'f', isfilter: 1, ...control }]
  const host = formHost({ inputControls, formpara: { urlquery } })
  Object.assign(host.filterdata, values)
  enterFilters(host)
  return host.filterdata.f
}

test.each<[type: string, fromPalette: unknown, chosen: unknown, asked: unknown, options?: object]>([
  ['switch', '0', '1', '1', { trueval: '1', falseval: '0' }],
  ['switch', false, true, '1'],
  ['switch', 'N', 'Y', 'Y', { trueval: 'Y', falseval: 'N' }],
  ['checkbox', '0', '否', '0', { trueval: '1', falseval: '0' }],
  ['checkboxgroup', ['Option 1'], ['a'], 'a'],
  ['radiogroup', 'Option 1', 'a', 'a'],
  ['number', 0, '0', 0],
  ['slider', 0, 5, 5],
  ['rate', 0, 2, 2],
])(
  'a filter by %s asks for nothing by %j, which nobody chose, but %j counts',
  (type, palette, chosen, asked, options) => {
    const withDefault = (defaultValue: unknown, more = {}) =>
      begun({ type, options: { ...options, ...more, defaultValue } })
    expect(withDefault(palette)).toBeNull()
    expect(withDefault(chosen)).toBe(asked)
    expect(withDefault(palette, { required: true })).not.toBeNull()
  },
)

test('what the address of a form says of a filter goes before its default', () => {
  const control = { type: 'number', options: { defaultValue: '2024' } }
  const urlquery = { f: '2023' }
  expect([begun(control, { f: '2023' }, urlquery), begun(control, { f: '' }, urlquery)]).toEqual([
    '2023',
    2024,
  ])
})

test('what the opener of a form gives goes before the default of a filter', () => {
  const inputControls = [{ field: 'f', isfilter: 1, options: { defaultValue: 'a' } }]
  const begins = (parainfo: FormHost['parainfo']) => {
    const host = formHost({ inputControls, formpara: { f: 'b' }, parainfo })
    enterFilters(host)
    return host.filterdata.f
  }
  expect([begins({ f: { info: { cparaname: 'f' }, value: 'b' } }), begins({})]).toEqual(['b', 'a'])
})

test('scripts and lists follow a filter to the next day, but not while a record is being changed', async () => {
  const [valueChanged, followFilter] = [vi.fn(), vi.fn()]
  const inputControls = [{ field: 'f', type: 'date', isfilter: 1, options: { defaultValue: '@@curdate' } }]
  const transLateValue = () => host.loginInfo.curDate
  const host = formHost({ inputControls, valueChanged, followFilter, transLateValue })
  host.loginInfo.curDate = '2027/01/04'
  enterFilters(host)
  host.vostate = 'edit'
  host.loginInfo.curDate = '2027/01/05'
  await nextTick()
  // It shows what its rows were asked for.
  expect([host.filterdata.f, valueChanged.mock.calls]).toEqual(['2027/01/04', []])
  host.vostate = 'browse'
  await vi.waitFor(() => expect(followFilter).toHaveBeenCalled())
  expect(host.filterdata.f).toBe('2027/01/05')
  expect(valueChanged).toHaveBeenCalledExactlyOnceWith('f', '2027/01/05')
  expect(followFilter).toHaveBeenCalledExactlyOnceWith('f', { sys_auto: '1' })
})
