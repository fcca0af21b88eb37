/*
 * Asks the server in the name of people with sessions and reads from the answers whether it knew
 * them. A token header counts whatever page asks, while a cookie alone counts only as far as the
 * method, the origin and the other headers allow. `bsuc` and `nosession` tell whether the session
 * was taken, and the cookies of an answer tell whether anybody was signed in or out. All tests but
 * the last share one server and its database.
 */
import { afterAll, expect, test } from 'vitest'
import { inAppHeader } from '../../common/in-app'
import { requestHeader } from '../../common/request-names'
import { startTestServer } from '../testing'
import { sessionCookie, startSession } from './sessions'
import { readSettings } from './settings'

const phoneApp = 'http://phone.example'
/**
 * The setting lists `null` too, yet a POST with that origin is expected to be refused below:
 * browsers send it for sandboxed frames of any site, so it names nobody.
 */
const server = startTestServer({
  PROXY: '10.0.0.1, fd00::/8',
  CLIENT_SETTINGS: JSON.stringify({ phoneAppOrigins: [phoneApp, 'null'] }),
})
const { app, db, signIn } = server
afterAll(server.stop)

/**
 * The name ends in the port, as `readCaller` looks for it first.
 */
const cookieOf = (person: string) => ({
  cookie: `${sessionCookie}_8080=${startSession(db, person, new Date())}`,
})

const host = 'erp.example:8080'
type Row = [headers: Record<string, string>, cookie: string]

// As over plain http, where browsers don't say by `sec-fetch-site` who asks.
test.each<Row>([
  [{}, 'accepted'],
  [{ origin: `http://${host}` }, 'accepted'],
  [{ origin: 'http://erp.example:9000' }, 'refused'],
  [{ origin: 'http://erp.example' }, 'refused'],
  [{ origin: 'http://wiki.example:8080' }, 'refused'],
  [{ origin: 'null' }, 'refused'],
  [{ origin: phoneApp }, 'accepted'],
  // Behind a proxy with https that is no setting.
  [{ origin: 'https://erp.example', host: 'erp.example' }, 'accepted'],
  [{ origin: 'https://erp.example', host: 'erp.example:443' }, 'accepted'],
  [{ origin: 'https://wiki.example', host: 'erp.example' }, 'refused'],
  [{ origin: `https://${host}`, 'sec-fetch-site': 'same-site' }, 'refused'],
  // Behind a proxy that passes on another name, the client is known by its own headers.
  [{ origin: 'http://erp.example:9000', [requestHeader]: 'a-1 1' }, 'accepted'],
  [{ origin: 'http://erp.example:9000', [inAppHeader]: '1' }, 'accepted'],
])('a POST with %o is %s by its cookie, and always by a token', async (headers, expected) => {
  const answers = [cookieOf('sunyue'), signIn('sunyue')].map(async (session) => {
    // A row's own headers come after `host`, so that a row can replace it.
    const ask = (name: string) => server.ask(name, {}, { host, ...headers, ...session })
    // Asked before signing out, which would end the session that this is about.
    const { bsuc } = (await ask('sysrun_logininfo')).json<{ bsuc: boolean }>()
    // Nor is anybody signed out, or in.
    expect((await ask('sysrun_loginout')).cookies).toHaveLength(Number(bsuc))
    return bsuc ? 'accepted' : 'refused'
  })
  expect(await Promise.all(answers)).toEqual([expected, 'accepted'])
})

test("an address in somebody's markup changes nothing in the name of who sees it, nor signs them in or out", async () => {
  const reader = cookieOf('zhangwei')
  // `inject` sends a GET when no method is given, so `readCaller` hands operations that change
  // something a stranger and lets others keep the claim, but none of them set a cookie.
  const get = (name: string, values: Record<string, string>, headers = {}) => {
    const query = Object.entries(values).map(
      ([key, value]) => [key, server.cipher.encode(value)] as [string, string],
    )
    const url = `/plat/${name}?${new URLSearchParams(query).toString()}`
    return app.inject({ url, headers: { ...reader, ...headers } })
  }
  const change = { corpcode: '02' }
  expect((await get('sysrun_savemycorp', change)).json()).toMatchObject({ nosession: true })
  expect((await get('sendmail', {})).json()).toMatchObject({ nosession: true })
  expect((await get('sysrun_loginout', {})).cookies).toEqual([])
  // The code and flag belong to a valid session, so the operation itself succeeds; only the
  // missing cookie shows that the reader has not become somebody else.
  const [code, flag] = ['sunyue', startSession(db, 'sunyue', new Date())]
  const relogin = await get('sysrun_relogin', { code, flag })
  expect([relogin.json(), relogin.cookies]).toMatchObject([{ bsuc: true }, []])
  // Designers' own requests read without a token.
  expect((await get('sysrun_getmycorp', {})).json()).toMatchObject({ bsuc: true })
  expect((await get('sysrun_savemycorp', change, { [requestHeader]: 'a-1 1' })).json()).toMatchObject({
    bsuc: true,
  })
})

test.each([
  ['10.0.0.1', { ip: '192.168.1.7', secure: true, isOwnPage: true }],
  ['fd00::5', { ip: '192.168.1.7', secure: true, isOwnPage: true }],
  ['10.0.0.2', { ip: '10.0.0.2', secure: undefined, isOwnPage: false }],
])('what %s says of where a request comes from: %o', async (remoteAddress, expected) => {
  const forwarded = {
    'x-forwarded-for': '1.1.1.1, 192.168.1.7',
    'x-forwarded-proto': 'https',
    'x-forwarded-host': 'erp.example',
    origin: 'https://erp.example',
  }
  const ask = async (session: Record<string, string>) => {
    const url = '/plat/sysrun_logininfo'
    const response = await app.inject({
      method: 'POST',
      url,
      remoteAddress,
      headers: { ...forwarded, ...session },
    })
    const { bsuc, result } = response.json<{ bsuc: boolean; result: { ip: string } }>()
    return { bsuc, ip: result.ip, secure: response.cookies[0]?.secure }
  }
  // The token is accepted from any origin, so address and `secure` can be read for untrusted
  // senders too. The cookie then tells whether the origin was taken for the server's own.
  const { ip, secure } = await ask(signIn('sunyue'))
  const { bsuc: isOwnPage } = await ask(cookieOf('sunyue'))
  expect({ ip, secure, isOwnPage }).toEqual(expected)
})

// IPv4 has 32 bits, so /33 can't be met, and /0 would take every address for a proxy.
test.each(['nginx', '10.0.0.1/0', '10.0.0.1/33', '10.0.0.1:80', '10.0.0.0/8/8'])(
  'PROXY=%s is told',
  (PROXY) => {
    expect(() => readSettings({ PROXY })).toThrow('PROXY must be')
  },
)
