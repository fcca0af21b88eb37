/*
 * Floods a listening server with requests, unfinished bodies and connections, and checks that
 * others still get their answers. It uses real sockets and fetch, since inject would bypass the
 * connections that matter here. The operations are made for these tests: some just count calls,
 * others stay under way until a shared promise resolves. Every socket is remembered and destroyed
 * at the end.
 */
import { once } from 'node:events'
import { connect, type AddressInfo, type Socket } from 'node:net'
import { afterAll, expect, test, vi } from 'vitest'
import { startTestServer } from '../testing'
import { operation } from './operation'
import { makeRoom } from './pace'

const quick = vi.fn()
let endQueries = () => {}
/**
 * Pending until the chart test calls endQueries. The executor runs at once, so the real function
 * is in place before any test starts.
 */
const queries = new Promise<void>((end) => (endQueries = end))
/** Ends for all as soon as everybody is there. */
const meet = (() => {
  // Two lists and six exports meet in the last test. The eighth call resolves the promise for all,
  // and it stays resolved, so this works for one round only.
  let missing = 8
  let end = () => {}
  const met = new Promise<void>((resolve) => (end = resolve))
  return () => {
    if (!--missing) end()
    return met
  }
})()
const operations = [
  operation('quick', { fields: {}, right: 'open' }, quick),
  operation('own', { fields: {}, right: 'user' }, quick),
  operation('chart', { fields: {}, right: 'user' }, async () => {
    await makeRoom()
    await queries
  }),
  operation('list', { fields: {}, right: 'user' }, async (_, { takeTurn }) => {
    await takeTurn()
    await meet()
    await makeRoom()
  }),
  operation('export', { fields: {}, right: 'user' }, async (_, { takeTurn }) => {
    // The opposite order to "list". If a request kept its turn while waiting for room, or the
    // reverse, the two kinds could block each other for good.
    await makeRoom()
    await meet()
    await takeTurn()
  }),
]
const server = startTestServer({}, { operations })
const sockets: Socket[] = []
afterAll(() => {
  for (const socket of sockets) socket.destroy()
  return server.stop()
})
const address = await server.app.listen({ port: 0, host: '127.0.0.1' })

function send(text: string): Socket {
  const socket = connect((server.app.server.address() as AddressInfo).port, '127.0.0.1', () => {
    socket.write(text)
  })
  // The server may cut these connections, so errors are expected. Without resume, unread replies
  // could hold back the close event that a test waits for.
  sockets.push(socket.on('error', () => undefined).resume())
  return socket
}
const head = (more: string) => `POST /plat/quick HTTP/1.1\r\nHost: a\r\n${more}\r\n\r\n`
const ask = (name: string, more: RequestInit = {}) =>
  fetch(`${address}/plat/${name}`, { method: 'POST', ...more }).then((answer) => answer.text())

test.each([
  ['requests that wait for no answer', head('Content-Length: 0').repeat(1000)],
  ['a body in crumbs', head('Transfer-Encoding: chunked') + '1\r\na\r\n'.repeat(100_000)],
])('%s end their connection, and keep nobody at their address waiting', async (_, text) => {
  quick.mockClear()
  const sockets = Array.from({ length: 5 }, () => send(text))
  await Promise.all(sockets.map((socket) => new Promise((closed) => socket.once('close', closed))))
  // The first case sends 5 times 1000 requests, and fewer than ten may get as far as the
  // operation.
  expect(quick.mock.calls.length).toBeLessThan(10)
  expect(await ask('quick')).toContain('true')
})

test('whoever is refused hears why, however much they send', async () => {
  expect(await ask('own', { body: 'a'.repeat(3_000_000) })).toContain('没有登录')
})

test('who never sends the end of a request keeps nobody at their address waiting', async () => {
  for (let count = 0; count < 30; count++) {
    // Ten bytes are announced and three sent, so the request stays unfinished.
    send(`${head('Content-Length: 10')}a=1`)
    // Waiting for each head to arrive makes sure that all 30 are open when the ordinary request
    // comes.
    await once(server.app.server, 'request')
  }
  expect(await ask('quick')).toContain('true')
})

const { token: own } = server.signIn('sunyue')
test.each([
  ['a person', () => `token: ${own}`],
  ['a stranger with made-up sessions', () => `cookie: a=${Math.random()}`],
])('many connections of %s keep nobody else waiting', async (_, name) => {
  const headers = server.signIn('chenhai')
  await ask('own', { headers })
  quick.mockClear()
  // The name is made anew each time: the token stays the same, but every cookie differs, so
  // counting by session alone would see 500 different callers.
  for (let count = 0; count < 500; count++) send(head(`${name()}\r\nContent-Length: 0`))
  expect(await ask('own', { headers })).toContain('true')
  // The answer above must have come before half of the 500 had their turn.
  expect(quick.mock.calls.length).toBeLessThan(250)
})

test('a person can go on working while their charts wait for queries', async () => {
  const headers = server.signIn('sunyue')
  const charts = Array.from({ length: 18 }, () => ask('chart', { headers }))
  // All charts are still held by their queries here. If they used up the person's places, this
  // would never be answered.
  expect(await ask('own', { headers })).toContain('true')
  endQueries()
  expect(new Set(await Promise.all(charts)).size).toBe(1)
})

test('requests that take several turns never wait for each other', async () => {
  const headers = server.signIn('sunyue')
  const names = ['list', 'list', ...Array<string>(6).fill('export')]
  const answers = await Promise.all(names.map((name) => ask(name, { headers })))
  // One distinct text means that all eight ended alike; a single refusal would make it two.
  expect(new Set(answers).size).toBe(1)
})
