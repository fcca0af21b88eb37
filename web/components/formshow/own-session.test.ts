// @vitest-environment happy-dom
import '@/lib/test-page'
import { effectScope } from 'vue'
import { afterEach, expect, test, vi } from 'vitest'
import { signedInUser } from '@/components/login/resume'
import { signOnByToken } from '@/lib/app-user'
import { doubtSession } from '@/lib/session-doubt'
import { ownSession } from './own-session'

vi.mock('@/lib/messages')
vi.mock('@/lib/app-user')
vi.mock('@/components/login/resume')
// Else the page would load again for another user.
vi.mock('@/lib/unsaved', () => ({ holdsUnsaved: () => true }))

const scope = effectScope()
afterEach(() => scope.stop())

test("the phone app's token ends a lost session, but only for the form's own user", async () => {
  let user = ''
  vi.mocked(signedInUser).mockImplementation(async () => user)
  const session = scope.run(() => ownSession(() => 'chenhai'))

  function loseSession(tokenUser: string): Promise<boolean> {
    user = ''
    vi.mocked(signOnByToken).mockImplementationOnce(async () => {
      user = tokenUser
      return true
    })
    return doubtSession()
  }

  const refused = loseSession('sunyue')
  await vi.waitFor(() => expect(session?.isLost).toBe(true))
  expect(await loseSession('chenhai')).toBe(true)
  expect(session?.isLost).toBe(false)
  // What was refused before waits for the user, however they come back.
  expect(await refused).toBe(true)
})
