/*
 * Takes one source of names through lost and heard answers on a clock set by hand; each step
 * builds on the entries that earlier ones left.
 */
import { expect, test } from 'vitest'
import { createRequestNames, requestHeader } from './request-names'

test('only what follows a lost answer with the same content has the former name, for ten minutes', () => {
  let now = 0
  const nameRequest = createRequestNames(() => now)
  const ask = (content?: string) => {
    const { headers, ...request } = nameRequest(content)
    const [name, attempt] = headers[requestHeader]?.split(' ') ?? []
    return { name, attempt, ...request }
  }
  const first = ask('send')
  first.lose()
  ask('read').lose()
  const second = ask('send')
  expect(second).toMatchObject({ name: first.name, attempt: '2' })
  // The retry before took the entry away, so a further request counts as new.
  expect(ask('send').name).not.toBe(first.name)
  second.lose()
  second.hear()
  const third = ask('send')
  expect(third).toMatchObject({ attempt: '1' })
  third.lose()
  expect(third.isLost()).toBe(true)
  // Lost at 0, and 0 > 600000 - 600000 is false: at exactly ten minutes the name is gone.
  now = 600_000
  expect(third.isLost()).toBe(false)
  expect(ask('send')).toMatchObject({ attempt: '1' })
  ask().lose()
  expect(ask()).toMatchObject({ attempt: '1' })
})
