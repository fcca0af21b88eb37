// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import FormItem from '../../FormItem.vue'
import { formHost } from '@/components/host/testing'
import { show } from '../../item/testing'

vi.mock('@/lib/messages')

test.each([
  ['in its place', {}, { ismobile: false }, true],
  ['in its place on a larger screen', { mobilepos: 'top' }, { ismobile: false }, true],
  [
    "not there on a phone when it belongs to the phone's bar",
    { mobilepos: 'top' },
    { ismobile: true },
    false,
  ],
  ["in the phone's bar", { mobilepos: 'top' }, { ismobile: true, fixedshow: true }, true],
  ['hidden until its drawer opens', { mobiledistypepc: 'rtl' }, { ismobile: false }, false],
  ['in its place where only phones have a drawer', { mobiledistype: 'rtl' }, { ismobile: false }, true],
])(
  'a block is %s',
  (_case, config, { ismobile, fixedshow }: { ismobile: boolean; fixedshow?: boolean }, isShown) => {
    const cols = [{ type: 'text', key: 'a', field: 'a' }]
    const view = { type: 'view', key: 'v', name: 'v', cols, ...config }
    const page = show(formHost({ ismobile }), FormItem, { config: view, fixedshow })
    expect(page.querySelector('input') !== null).toBe(isShown)
  },
)

test('what stands in a block is as wide as its design says, and a grid as the block', () => {
  const cols = [
    { type: 'label', key: 'a', width: '30%' },
    { type: 'table', key: 'b', name: 'b', cols: [], width: '30%' },
  ]
  const page = show(formHost(), FormItem, { config: { type: 'view', key: 'v', name: 'v', cols } })
  const inner = [...page.querySelectorAll<HTMLElement>('.zolvacontrol .zolvacontrol')]
  expect(inner.map(({ style }) => style.width)).toEqual(['30%', '100%'])
})
