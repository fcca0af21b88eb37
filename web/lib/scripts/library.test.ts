// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { reactive } from 'vue'
import { toast } from '../messages'
import { callOperation } from '../request/operation'
import { provideStatusControl, type StatusControl } from '../status-control'
import { compileScript } from './compile'
import { library } from './library'

vi.mock('../messages')
vi.mock('../request/operation', async (original) => ({ ...(await original()), callOperation: vi.fn() }))

const server = vi.mocked(callOperation)
beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue()
})

const makeHost = <State extends object>(state: State) =>
  reactive(Object.assign(Object.create(library) as typeof library, { basenode: '1' }, state))

test('scripts find the library on their host, and an item leads to its host', () => {
  const host = makeHost({
    drawvisibles: {} as Record<string, unknown>,
    findControl: () => ({}),
    timerrefs: {},
  })
  const run = (self: object, body: string) => compileScript({ owner: 'f', name: 's', body, host: self })?.()

  expect(run(host, 'this.showPanel("a", true); return this.formatMoney(1234.5, 1)')).toBe('1,234.5')
  run(Object.assign(Object.create(library), { form: host }), 'this.showPanel("b", false)')
  expect(host.drawvisibles).toEqual({ v_a: true, v_b: false })

  const control = { appBack: vi.fn() } as Partial<StatusControl> as StatusControl
  provideStatusControl(control)
  expect(host.$statusctl).toBe(control)
})

test('public functions join the library once, and nothing that exists is replaced', async () => {
  const early = makeHost({ rate: 2 })
  const { getStr } = library
  const result = [
    { cfunname: 'getStr', cpara: '', cbody: 'return 1' },
    { cfunname: 'broken', cpara: 'a', cbody: 'return (' },
    { cfunname: 'priced', cpara: 'a,b', cbody: 'return (a + b) * this.rate' },
    { cfunname: 'priced', cpara: '', cbody: 'return 0' },
  ]
  server.mockRejectedValueOnce(new Error('lost')).mockResolvedValue({ bsuc: true, result })
  await early.setPublicFun()
  await Promise.all([early.setPublicFun(), makeHost({}).setPublicFun()])
  await early.setPublicFun()

  expect(server).toHaveBeenCalledTimes(2)
  expect(library.getStr).toBe(getStr)
  expect('broken' in library).toBe(false)
  expect(String(vi.mocked(toast.note).mock.calls)).toMatch(/^公共函数挂载错误，函数名：broken,错误信息:./)
  expect(compileScript({ owner: 'f', name: 's', body: 'return this.priced(1, 2)', host: early })?.()).toBe(6)
})
