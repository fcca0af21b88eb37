/*
 * Sends requests through the server without a network and checks what is decided before an
 * operation acts: whether there is a session, where the request comes from, which right it needs
 * and how much of it is read. All tests share one server. Some put sessions into its database or
 * end them there directly, so that a session can change while its request is under way. The last
 * one looks at the reply instead, and at its compression.
 */
import { PassThrough, Readable } from 'node:stream'
import { gunzipSync } from 'node:zlib'
import { afterAll, expect, test } from 'vitest'
import { frameworkHandler } from '../../common/addresses'
import { operations } from '../operations'
import { startTestServer } from '../testing'
import { smallBodyLimit } from './body'
import { endSession, findSession, renewSession, sessionCookie, startSession } from './sessions'

const server = startTestServer()
const { app, db, cipher } = server
afterAll(server.stop)

const cookieName = `${sessionCookie}_8080`
const cookieOf = (person: string) => `${cookieName}=${startSession(db, person, new Date())}`

/** What browsers send along with what another program's page posts. */
const forged: Record<string, string>[] = [
  { origin: 'http://wiki.example' },
  { origin: 'https://wiki.example', 'sec-fetch-site': 'same-site' },
]

/** Sends a little more than a small body and never ends it: only who does not wait for the rest can answer. */
async function answerToEndlessBody(url: string, headers: Record<string, string>): Promise<string> {
  // Nothing ever pushes the closing null, so this body stays open. A server that waited for its
  // end would not answer, and the test would run into its time limit.
  const payload = new Readable({ read: () => undefined })
  payload.push('a'.repeat(smallBodyLimit + 1))
  const type = { 'content-type': 'application/x-www-form-urlencoded' }
  return (await app.inject({ method: 'POST', url, payload, headers: { ...type, ...headers } })).body
}

test('no operation waits for the body of a stranger, a forged request or a caller without the right', async () => {
  const cookie = cookieOf('admin')
  const clerk = server.signIn('sunyue')
  for (const { name, declaration } of operations) {
    const answer = (headers = {}) => answerToEndlessBody(`/plat/${name}`, headers)
    const { right, guests, userinfo } = declaration
    // Where no session is needed, the body is read and its size is what gets refused. Everywhere
    // else the missing session must be noticed first.
    const refusal = right === 'open' || guests || userinfo ? '请求内容太大' : '没有登录'
    expect(await answer(), name).toContain(refusal)
    // The cookie is a valid one of admin, yet the answer must be the one a stranger gets: sent
    // from another program's page, it counts for nothing.
    for (const headers of declaration.page ? [] : forged) {
      expect(await answer({ cookie, ...headers }), `${name} ${JSON.stringify(headers)}`).toContain(refusal)
    }
    // This caller has a session, so the refusal is about the right, and it must come before the
    // body is read, too.
    if (!['open', 'user'].includes(right)) expect(await answer(clerk), name).toContain('权限')
  }
  // Messages name their operation in their fields, so the body has to be read before any right is
  // known. The small limit therefore holds even with a session.
  expect(await answerToEndlessBody(`/${frameworkHandler}`, clerk)).toContain('请求内容太大')
  expect(await answerToEndlessBody('/plat/unknown', clerk)).toContain('没有操作')
})

test('a session that may last a year is not cleared away when others sign in', () => {
  const now = new Date()
  // 40 days are 960 hours, well within the 8760 that are allowed here. Clearing by any shorter
  // fixed age would lose this session when the next person signs in.
  const info = startSession(db, 'sunyue', new Date(now.getTime() - 40 * 86_400_000))
  renewSession(db, '', { person: 'zhangwei', now, sessionHours: 8760 })
  expect(findSession(db, { info, person: 'sunyue' }, now, 8760)).toBeDefined()
})

test('a session that ends while its request is on the way does not act', async () => {
  const info = startSession(db, 'sunyue', new Date())
  const payload = new PassThrough()
  const headers = { cookie: `${cookieName}=${info}`, 'content-type': 'text/plain' }
  // The call of then matters: inject sends nothing before it, and the request would only start at
  // the await below, after the session has ended.
  const answer = app.inject({ method: 'POST', url: '/plat/logindate', payload, headers }).then()
  // Lets the request arrive while its session still exists. The open body then holds it until the
  // session is gone, so only another look after the body can refuse it.
  await new Promise((later) => setTimeout(later, 50))
  endSession(db, info)
  payload.end('a=')
  expect((await answer).json()).toMatchObject({ nosession: true })
})

test('a message names its operation by its fields', async () => {
  const payload = new URLSearchParams({
    usercode: cipher.encode('lina'),
    msg: cipher.encode('你好'),
  }).toString()
  const send = async (headers = {}) =>
    (
      await app.inject({
        method: 'POST',
        url: `/${frameworkHandler}`,
        payload,
        headers: { 'content-type': 'application/x-www-form-urlencoded', ...headers },
      })
    ).json<unknown>()
  expect(await send()).toMatchObject({ nosession: true })
  expect(await send(server.signIn('sunyue'))).toMatchObject({ bsuc: true })
})

test('what is read before anybody knows who sends it is small', async () => {
  // The same 1500 fields are too many in the address or in the body of an operation open to
  // strangers, but are accepted from somebody with a session.
  const fields = Array.from({ length: 1500 }, (_, at) => `f${at}=1`).join('&')
  const form = { 'content-type': 'application/x-www-form-urlencoded' }
  const post = (headers = {}) =>
    app.inject({ method: 'POST', url: '/plat/logindate', payload: fields, headers: { ...form, ...headers } })
  expect((await app.inject(`/plat/systime?${fields}`)).body).toContain('参数太多')
  expect(
    (await app.inject({ method: 'POST', url: '/plat/systime', payload: fields, headers: form })).body,
  ).toContain('参数太多')
  expect((await post(server.signIn('sunyue'))).json()).toMatchObject({ bsuc: true })
  // Requests from inject go around Node's HTTP parser and its own limit for headers, so the 431
  // has to come from the server's code.
  for (const name of ['token', 'cookie'])
    expect(
      (await app.inject({ url: '/plat/systime', headers: { [name]: 'a'.repeat(20_000) } })).statusCode,
    ).toBe(431)
})

test('large replies are compressed for those who can read that', async () => {
  const plain = await app.inject('/plat/sysrun_date')
  const packed = await app.inject({ url: '/plat/sysrun_date', headers: { 'accept-encoding': 'gzip' } })
  expect(packed.headers['content-encoding']).toBe('gzip')
  // The raw payload is still packed; unpacked, it must equal the plain reply.
  expect(gunzipSync(packed.rawPayload).toString()).toBe(plain.body)
})
