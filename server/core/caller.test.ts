import { afterAll, expect, test } from 'vitest'
import { startTestServer } from '../testing'
import { sessionCookie, startSession } from './sessions'
import { readSettings } from './settings'

const phoneApp = 'http://phone.example'
const server = startTestServer({
  PROXY: '10.0.0.1, fd00::/8',
  CLIENT_SETTINGS: JSON.stringify({ phoneAppOrigins: [phoneApp, 'null'] }),
})
const { app, db, signIn } = server
afterAll(server.stop)

const cookieOf = (person: string) => ({
  cookie: `${sessionCookie}_8080=${startSession(db, person, new Date())}`,
})

const host = 'erp.example:8080'
const browser = {
  ...{ host, accept: '*/*', 'accept-language': 'zh-CN' },
  'user-agent': 'Mozilla/5.0 (X11; Linux x86_64)',
}
type Row = [method: 'GET' | 'POST', headers: Record<string, string>, cookie: string, token: string]

// As over plain http, where browsers don't say by `sec-fetch-site` who asks.
test.each<Row>([
  ['POST', { origin: `http://${host}` }, 'accepted', 'accepted'],
  ['POST', { origin: 'http://erp.example:9000' }, 'refused', 'accepted'],
  ['POST', { origin: 'http://erp.example' }, 'refused', 'accepted'],
  ['POST', { origin: 'http://wiki.example:8080' }, 'refused', 'accepted'],
  ['POST', { origin: 'null' }, 'refused', 'accepted'],
  ['POST', { origin: phoneApp }, 'accepted', 'accepted'],
  ['POST', {}, 'accepted', 'accepted'],
  // Behind a proxy with https that is no setting.
  ['POST', { origin: 'https://erp.example', host: 'erp.example' }, 'accepted', 'accepted'],
  ['POST', { origin: 'https://erp.example', host: 'erp.example:443' }, 'accepted', 'accepted'],
  ['POST', { origin: 'https://wiki.example', host: 'erp.example' }, 'refused', 'accepted'],
  // A script's address in another program's page.
  ['GET', {}, 'refused', 'accepted'],
  ['GET', { referer: 'http://wiki.example:8080/' }, 'refused', 'accepted'],
  ['GET', { referer: `http://${host}/zolva/go.htm` }, 'accepted', 'accepted'],
  ['GET', { 'user-agent': 'curl/8' }, 'accepted', 'accepted'],
])('%s with %o: by cookie %s, by token %s', async (method, headers, ...expected) => {
  const answers = [cookieOf('sunyue'), signIn('sunyue')].map(async (session) => {
    const ask = (name: string) =>
      app.inject({ method, url: `/plat/${name}`, headers: { ...browser, ...headers, ...session } })
    const { bsuc } = (await ask('sysrun_logininfo')).json<{ bsuc: boolean }>()
    // Nor is anybody signed out, or in.
    expect((await ask('sysrun_loginout')).cookies).toHaveLength(Number(bsuc))
    return bsuc ? 'accepted' : 'refused'
  })
  expect(await Promise.all(answers)).toEqual(expected)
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
    const response = await app.inject({ url, remoteAddress, headers: { ...forwarded, ...session } })
    const { bsuc, result } = response.json<{ bsuc: boolean; result: { ip: string } }>()
    return { bsuc, ip: result.ip, secure: response.cookies[0]?.secure }
  }
  const { ip, secure } = await ask(signIn('sunyue'))
  const { bsuc: isOwnPage } = await ask(cookieOf('sunyue'))
  expect({ ip, secure, isOwnPage }).toEqual(expected)
})

test.each(['nginx', '10.0.0.1/0', '10.0.0.1/33', '10.0.0.1:80', '10.0.0.0/8/8'])(
  'PROXY=%s is told',
  (PROXY) => {
    expect(() => readSettings({ PROXY })).toThrow('PROXY must be')
  },
)
