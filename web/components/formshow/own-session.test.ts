// @vitest-environment happy-dom
import '@/lib/test-page'
import { effectScope } from 'vue'
import { afterEach, expect, test, vi } from 'vitest'
import { signedInUser } from '@/components/login/resume'
import { checkOnLine } from '@/lib/session'
import { doubtSession } from '@/lib/session-doubt'
import { toasts } from '@/lib/testing'
import { ownSession } from './own-session'

vi.mock('@/lib/messages')
vi.mock('@/lib/session')
vi.mock('@/components/login/resume')
// Else the page would load again for another user.
vi.mock('@/lib/unsaved', () => ({ holdsUnsaved: () => true }))

const scope = effectScope()
afterEach(() => scope.stop())

test("the phone app's token ends a lost session, but only for the form's own user", async () => {
  location.hash = '#/formshow?userinfo=token'
  let user = ''
  vi.mocked(signedInUser).mockImplementation(async () => user)
  const session = scope.run(() => ownSession(() => 'chenhai'))

  async function signOn(name: string, isLost: boolean) {
    user = ''
    vi.mocked(checkOnLine).mockImplementationOnce(async () => {
      user = name
      return { data: { bsuc: 1 } } as Awaited<ReturnType<typeof checkOnLine>>
    })
    doubtSession()
    await vi.waitFor(() => expect(session?.isLost).toBe(isLost))
  }

  await signOn('sunyue', true)
  expect(toasts()).toEqual([])
  await signOn('chenhai', false)
  expect(toasts()).toEqual([['done', '连接成功']])
})
