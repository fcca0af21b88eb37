// @vitest-environment happy-dom
import '@/lib/test-page'
import { nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import { alertBox } from '@/lib/messages'
import { tracked } from '@/lib/request/tracking'
import { addLaterScripts, scriptsOn } from './scripts'
import { fakeHost, showNext } from './testing'

vi.mock('@/lib/messages')
vi.spyOn(console, 'error').mockReturnValue()

test('every watch runs its own script, a broken one is named', async () => {
  const host = fakeHost([])
  const seen: unknown[] = []
  Object.assign(host, { seen })
  const watchs = [
    { field: 'data.a, data.b', code: 'this.seen.push(["first", newvalue, oldvalue])' },
    { field: 'data.a, data.b', code: 'this.seen.push(["second", newvalue])' },
    { field: 'data.rows', code: 'this.seen.push(newvalue.length)', deep: 1 },
    { field: 'data.c', code: 'return (' },
  ]
  host.data.rows = []
  addLaterScripts(host, { watchs, headChange: 'let = ;', onappmsg: 'return _this.data.b' })
  expect(vi.mocked(alertBox).mock.calls.map(([text]) => String(text).split(':')[0])).toEqual([
    '监听[data.c]代码错误',
    '表头值变更自定义代码错误',
  ])

  host.data.b = 2
  ;(host.data.rows as object[]).push({})
  await nextTick()
  expect(seen).toEqual([['first', 2, undefined], ['second', 2], 1])
  expect(host.valueChanged1).toBeUndefined()
  await expect(host.onAppMsg?.()).resolves.toBe(2)

  host.scope.stop()
  host.data.a = 1
  await nextTick()
  expect(seen).toHaveLength(3)
})

test.each([true, false])(
  "a control's script belongs to its record until its answers are there",
  async (async) => {
    const host = fakeHost([])
    const control = { form: host, ask: () => tracked(new Promise((resolve) => setTimeout(resolve, 20))) }
    const event = { key: 'click', method: 'click', async }
    const click = 'this.ask().then(() => { this.form.data.name += "!" })'
    const run = scriptsOn(host, [event], { click }, { owner: 'tree', host: control }).click
    host.data.name = '甲'
    void run?.()
    expect(await host.pending.settled()).toBe('whole')
    expect(host.data.name).toBe('甲!')
    void run?.()
    showNext(host)
    host.data.name = '乙'
    await new Promise((resolve) => setTimeout(resolve, 40))
    expect(host.data.name).toBe('乙')
  },
)
