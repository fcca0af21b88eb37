// @vitest-environment happy-dom
import '@/lib/test-page'
import { afterEach, expect, test, vi } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import { toast } from '@/lib/messages'
import type { FormHost } from './host'
import { fakeHost } from './testing'

vi.mock('@/lib/messages')
vi.spyOn(console, 'warn').mockReturnValue()

function hostOf(list: ControlDescriptor[], given: Partial<FormHost> = {}): FormHost {
  return fakeHost([], { controls: { form: {}, list }, ...given })
}

test('walks follow the design and know which control counts', () => {
  const host = hostOf([
    { name: 'box', items: [{ name: 'a', field: 'a' }], cols: [{ name: 'hidden', field: 'x' }] },
    { name: 'a', type: 'button' },
    { name: 'part', type: 'portalpart', cols: [{ type: 'portalpart' }] },
  ])
  expect(host.inputControls.map(({ name }) => name)).toEqual(['a'])
  expect(host.userControls).toHaveLength(1)
  expect(host.findControl('a')?.type).toBe('button')
  expect([host.findControl('hidden'), host.getConfig('hidden')]).toEqual([null, {}])
  host.controls.list.push({ type: 'table', name: 'late', datasource: 'late', cols: [] })
  expect(host.getElement('grid', 'late')).toBe(host.gridControls[0])
})

test('callParent reaches every form around that knows the method, nearest first', () => {
  const calls: unknown[] = []
  const take = (name: string) => ({ take: (...values: unknown[]) => void calls.push([name, ...values]) })
  const outer = Object.assign(hostOf([]), take('outer'))
  const between = hostOf([], { parent: outer })
  const inner = Object.assign(hostOf([], { parent: between }), take('inner'))
  hostOf([], { parent: inner }).callParent('take', [1, 2])
  between.callParent('take', { a: 1 })
  expect(calls).toEqual([
    ['inner', 1, 2],
    ['outer', 1, 2],
    ['outer', { a: 1 }],
  ])
})

test('without a router control loadPath says so', () => {
  hostOf([]).loadPath('/show')
  expect(toast.hint).toHaveBeenCalledWith('不存在路由组件')
})

const width = vi.spyOn(document.documentElement, 'clientWidth', 'get')
afterEach(() => void width.mockReset())

test.each<[screen: number, bar: object, button: object, shown: boolean]>([
  [390, {}, {}, true],
  [390, {}, { disabled: true }, false],
  [390, { notautohidden: 1 }, { disabled: true }, true],
  [390, {}, { mobilehidden: 1 }, false],
  [390, {}, { type: 'text' }, true],
  [1366, { notautohidden: 1 }, {}, false],
])('a screen of %i pixels shows the bar %o with a button %o: %s', (screen, bar, button, shown) => {
  width.mockReturnValue(screen)
  const host = hostOf([{ type: 'view', mobilepos: 'bottom', cols: [{ type: 'button', ...button }], ...bar }])
  expect(host.fixedControls).toHaveLength(shown ? 1 : 0)
})
