// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { trapBackButton } from './back-button'
import { buildRouter } from './router'

test('Back never leads to an address that the page had before it got another one', async () => {
  const router = buildRouter()
  await router.push('/err')
  trapBackButton(router)
  const push = vi.spyOn(history, 'pushState')
  // The entry now counts as replaced, with copies of '/err' below it, so five fresh copies are
  // pushed on top.
  await router.replace('/err?code=new')
  expect(new Set(push.mock.calls.map(([, , address]) => String(address).split('#')[1]))).toEqual(
    new Set(['/err?code=new']),
  )
})
