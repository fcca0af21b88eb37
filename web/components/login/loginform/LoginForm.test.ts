// @vitest-environment happy-dom
import '@/lib/test-page'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { callOperation } from '@/lib/request/operation'
import { store } from '@/lib/store'
// The control loads it on first use, which takes longer than a test waits.
import './after-sign-in'
import LoginForm from './LoginForm.vue'

vi.mock('@/lib/request/operation')
vi.mock('vue-router')

/**
 * The script runs as the control, so `_this.config.key` names the one that ran it, and `window`
 * keeps the result where a test can read it.
 */
const clickevent = 'window.signedIn = { ...logininfo, owner: _this.config.key }'
const page = window as { signedIn?: unknown }
let app: ReturnType<typeof createApp>

beforeEach(() => {
  vi.mocked(callOperation).mockReset().mockResolvedValue({ bsuc: 1 })
  // Each test starts with a stored session whose `loginform` is 'mine', the key of the first
  // control below but not of 'other'.
  for (const key of ['username', 'info', 'date']) store.set(key, 'x')
  store.set('loginform', 'mine')
  delete page.signedIn
})
afterEach(() => app.unmount())

function show(props: Record<string, unknown>): void {
  app = createApp(LoginForm, props)
  app.mount(document.createElement('div'))
}

test('only the control that made the session goes on with it', async () => {
  show({ config: { key: 'mine', clickevent } })
  await vi.waitFor(() => expect(page.signedIn).toEqual({ usercode: 'x', pwd: '', owner: 'mine' }))
  app.unmount()

  delete page.signedIn
  vi.mocked(callOperation).mockClear()
  show({ config: { key: 'other', clickevent } })
  // The request for the rule shows that the second form has begun its work; checked at once,
  // `signedIn` would be undefined in any case.
  await vi.waitFor(() => expect(callOperation).toHaveBeenCalledWith('pwdrule'))
  expect(page.signedIn).toBeUndefined()
})

test('on the designer’s canvas it asks nothing and runs nothing', async () => {
  show({ config: { key: 'mine', clickevent }, bdev: true })
  // Nothing that happens could be waited for here, so a fixed pause gives an unwanted request or
  // script time to show.
  await new Promise((later) => setTimeout(later, 100))
  expect(callOperation).not.toHaveBeenCalled()
  expect(page.signedIn).toBeUndefined()
})
