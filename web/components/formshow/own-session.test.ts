// @vitest-environment happy-dom
import '@/lib/test-page'
import { effectScope } from 'vue'
import { afterEach, expect, test, vi } from 'vitest'
import { signedInUser } from '@/components/login/resume'
import { signOnByToken } from '@/lib/app-user'
import { callOperation } from '@/lib/request/operation'
import { doubtSession } from '@/lib/session-doubt'
import { ownSession } from './own-session'

// The mocked modules are the ones through which ownSession asks who is signed in, so both tests
// decide that themselves.
vi.mock('@/lib/messages')
vi.mock('@/lib/app-user')
vi.mock('@/components/login/resume')
vi.mock('@/lib/request/operation')

/**
 * Read at each call, so a test moves the user to another company by assigning it.
 */
let corpcode = '01'
vi.mocked(callOperation).mockImplementation(async () => ({ bsuc: true, result: { corpcode } }))

/**
 * Stopping the scope clears the session's interval and its doubt listener, so that neither reaches
 * into the next test.
 */
let scope = effectScope()
afterEach(() => {
  scope.stop()
  scope = effectScope()
  vi.useRealTimers()
})

test("the phone app's token ends a lost session, but only for the form's own user", async () => {
  // Else the page would load again for another user.
  window.activehost = { vostate: 'edit' }
  let user = ''
  vi.mocked(signedInUser).mockImplementation(async () => user)
  const session = scope.run(() => ownSession(() => 'chenhai'))

  // Signs the user out and lets the next sign-on by token bring `tokenUser`. The result is the
  // promise of the doubt, which stays pending while the wrong user is signed in.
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

test('a record that was just saved stays in sight when its user goes to another company', async () => {
  // Must come before ownSession, whose interval would otherwise run on the real clock.
  vi.useFakeTimers()
  const reload = vi.spyOn(location, 'reload').mockReturnValue()
  let isAsOpened = false
  window.activehost = { vostate: 'browse', isAsOpened: () => isAsOpened }
  scope.run(() => ownSession(() => 'chenhai'))
  // Lets the immediate first check finish, which still answers with company 01.
  await vi.advanceTimersByTimeAsync(0)

  corpcode = '02'
  await vi.advanceTimersByTimeAsync(30_000)
  expect(reload).not.toHaveBeenCalled()
  isAsOpened = true
  await vi.advanceTimersByTimeAsync(30_000)
  expect(reload).toHaveBeenCalledOnce()
})
