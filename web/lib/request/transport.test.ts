// @vitest-environment happy-dom
import '../test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { decode } from '../encoding'
import { endDoubts, onSessionDoubt } from '../session-doubt'
import { store } from '../store'
import { send } from './http'

/** The tokens of the requests that went out. */
let sent: string[]
/** Sessions that the server knows. */
let alive: string[]

class Request {
  status = 200
  responseText = ''
  upload = {}
  onload = () => undefined
  onloadend = () => undefined
  token = ''
  open() {}
  getAllResponseHeaders = () => ''
  setRequestHeader(name: string, value: string) {
    if (name === 'token') this.token = decode(value)
  }
  send() {
    sent.push(this.token)
    this.responseText = JSON.stringify(alive.includes(this.token) ? { bsuc: true } : { nosession: true })
    queueMicrotask(() => (this.onload(), this.onloadend()))
  }
}

beforeEach(() => {
  vi.stubGlobal('XMLHttpRequest', Request)
  sent = []
  alive = ['li&new']
  store.set('username', 'li')
  store.set('info', 'old')
})

test.each([
  [
    'goes out again when its user has one',
    { info: 'new', isBack: true },
    {},
    ['li&old', 'li&new'],
    { bsuc: true },
  ],
  [
    'goes out no third time',
    { info: 'older', isBack: true },
    {},
    ['li&old', 'li&older'],
    { nosession: true },
  ],
  [
    'stays refused when somebody else has one',
    { info: 'new', isBack: false },
    {},
    ['li&old'],
    { nosession: true },
  ],
  [
    'waits for nobody when it is a timer’s',
    { info: 'new', isBack: true },
    { timeout: 9 },
    ['li&old'],
    { nosession: true },
  ],
])('what is refused for want of a session %s', async (_, { info, isBack }, options, tokens, reply) => {
  const stop = onSessionDoubt(() => {
    store.set('info', info)
    endDoubts(isBack)
  })
  const { data } = await send('http://server/save', 'post', {}, options)
  expect([data, sent]).toEqual([reply, tokens])
  stop()
})

test('a page whose session nobody looks after reads the refusal at once', async () => {
  expect((await send('http://server/save', 'post', {})).data).toEqual({ nosession: true })
})
