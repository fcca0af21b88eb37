// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { alertBox, toast } from '../messages'
import { compileScript } from './compile'
import { compileEvents } from './events'
import { tellLateFault } from './late-faults'

vi.mock('../messages')

const log = vi.spyOn(console, 'error')
beforeEach(() => void log.mockReset().mockReturnValue())

const source = { owner: '订单', name: 'afterload' }

test('a script knows its host by this and _this, and may declare its own _this', async () => {
  const host = {
    rate: 3,
    count: compileScript({ ...source, params: ['a', 'b'], body: 'return _this.rate * a + b' }),
  }
  expect(host.count?.(2, 1)).toBe(7)

  const body = 'let _this = this\nawait null\nreturn [_this.rate, arguments.length] // done'
  const detached = compileScript({ ...source, body, async: true, host })
  await expect(detached?.('x', 'y')).resolves.toEqual([3, 2])
})

test.each(['let a = ;', 'await null', 'return 1 } function rest() {'])('%s is no script', (body) => {
  expect(compileScript({ ...source, body })).toBeUndefined()
  expect(String(vi.mocked(alertBox).mock.lastCall)).toMatch(/^脚本\[订单 afterload\]代码错误:./)
  const onCompileError = vi.fn()
  compileScript({ ...source, body, onCompileError })
  expect(onCompileError).toHaveBeenCalledWith(expect.any(SyntaxError))
})

test('what a script throws reaches the user, or its own handler, which answers instead', async () => {
  const throwing = { ...source, body: 'throw new Error("<没有>库存")' }
  expect(compileScript(throwing)?.()).toBeUndefined()
  expect(toast.warning).toHaveBeenLastCalledWith('脚本[订单 afterload]执行错误:<没有>库存')
  await expect(compileScript({ ...throwing, async: true, onError: () => false })?.()).resolves.toBe(false)
})

test('an event with words of its own for faults tells them to the user, too', () => {
  const event = { key: 'clickevent', method: 'click', logs: '点击[{name}]:' }
  for (const clickevent of ['gone()', 'let a = ;'])
    compileEvents([event], { name: '图', clickevent }, { owner: '图' }).click?.()
  expect(vi.mocked(toast.warning).mock.calls.slice(-2)).toEqual([
    ['点击[图]:gone is not defined'],
    [expect.stringMatching(/^点击\[图\]:./)],
  ])
})

test('what a script throws when its call is over is told by its name, and no other error', () => {
  vi.mocked(toast.warning).mockClear()
  const late = compileScript({
    owner: '订单 1/2',
    name: 'click',
    body: 'return () => gone()',
  })?.() as () => void
  for (const work of [late, () => JSON.parse('{')]) {
    try {
      work()
    } catch (error) {
      tellLateFault(error)
    }
  }
  expect(vi.mocked(toast.warning).mock.calls).toEqual([['脚本[订单 1/2 click]执行错误:gone is not defined']])
})
