/*
 * Runs fetchOutside and fetchFile against real HTTP servers on the loopback address. This address
 * counts as inner, so a test must list a server's host and port before it can be asked, and leaves
 * them out where the refusal is the point. Servers put their shutdown into a shared list that is
 * worked off after each test.
 */
import { createServer, type IncomingMessage, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { brotliCompressSync, deflateSync, gzipSync } from 'node:zlib'
import { afterEach, expect, it } from 'vitest'
import { fetchFile, fetchOutside } from './fetch'

const stops: (() => void)[] = []
afterEach(() => {
  // Taking the entries out of the list keeps a later test from stopping the same server again.
  for (const stop of stops.splice(0)) stop()
})

async function serve(listener: RequestListener): Promise<string> {
  const server = createServer(listener)
  // Port 0 lets the system choose a free port, which the returned host then names.
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  stops.push(() => {
    // Closing the server alone would leave a request open that its listener doesn't answer.
    server.closeAllConnections()
    server.close()
  })
  return `127.0.0.1:${(server.address() as AddressInfo).port}`
}

it('connects to the address that was tested, once per step', async () => {
  const hosts = [await serve((request, response) => response.end(`at ${request.headers.host ?? ''}`))]
  const port = hosts[0]?.split(':')[1] ?? ''
  let asked = 0
  const resolve = () => {
    asked++
    return Promise.resolve([{ address: '127.0.0.1', family: 4 }])
  }
  // Names under .invalid don't exist in DNS, so an answer proves that the connection used the
  // address from resolve.
  const url = new URL(`http://name.invalid:${port}/`)
  await expect(fetchOutside(url, { method: 'GET' }, { hosts, resolve })).rejects.toThrow('内部地址')
  const answer = await fetchOutside(url, { method: 'GET' }, { hosts: [url.host], resolve })
  expect(answer).toEqual({ status: 200, text: `at name.invalid:${port}` })
  // One look-up for each of the two calls: connecting must not cause another.
  expect(asked).toBe(2)
})

it('tests every redirect', async () => {
  const secret = await serve((_, response) => response.end('secret'))
  // Both servers have the same address and differ by port, so listing the door doesn't open the
  // secret.
  const door = await serve((_, response) => response.writeHead(302, { location: `http://${secret}/` }).end())
  const url = new URL(`http://${door}/`)
  await expect(fetchOutside(url, { method: 'GET' }, { hosts: [door] })).rejects.toThrow('内部地址')
  const answer = await fetchOutside(url, { method: 'GET' }, { hosts: [door, secret] })
  expect(answer.text).toBe('secret')
})

it('sends the body and nothing of the caller', async () => {
  let seen: IncomingMessage | undefined
  const host = await serve((request, response) => {
    seen = request
    response.setHeader('content-type', 'text/plain; charset=gbk')
    request.pipe(response)
  })
  const request = { method: 'POST', body: 'a=1', contentType: 'application/x-www-form-urlencoded' }
  const answer = await fetchOutside(new URL(`http://${host}/`), request, { hosts: [host] })
  expect(answer.text).toBe('a=1')
  // The list is exact: a header added in send, or passed on from a caller, makes this fail.
  expect(Object.keys(seen?.headers ?? {}).sort()).toEqual(
    ['accept', 'accept-encoding', 'connection', 'content-length', 'content-type', 'host'].sort(),
  )
})

it.each([
  ['an endless answer', { bytes: 1000 }, '太大'],
  ['a silent server', { milliseconds: 50 }, '没有及时应答'],
])('gives up on %s', async (_, limits, message) => {
  const host = await serve((_request, response) => {
    // The second case leaves the request unanswered, so the time limit of 50 milliseconds has to
    // end it.
    if ('bytes' in limits) response.end('x'.repeat(2000))
  })
  await expect(
    fetchOutside(new URL(`http://${host}/`), { method: 'GET' }, { hosts: [host], ...limits }),
  ).rejects.toThrow(message)
})

it.each([
  ['gzip', gzipSync],
  ['deflate', deflateSync],
  ['br', brotliCompressSync],
])('unpacks what comes as %s though nobody asked for it', async (encoding, pack) => {
  // 16 bytes a line make 80,000 bytes in all. The limit of 50,000 below is passed by the unpacked
  // text alone, since the packed one is far smaller.
  const text = '金额 1,000.00\n'.repeat(5000)
  const host = await serve((request, response) => {
    const packed = pack(text)
    if (request.url === '/empty') return response.writeHead(200, { 'content-encoding': encoding }).end()
    const headers = { 'content-encoding': encoding, 'content-length': packed.length }
    // Overwriting from byte 20 on keeps the length right, so the fault shows in unpacking and not
    // in the connection.
    response.writeHead(200, headers).end(request.url === '/broken' ? packed.fill(0, 20) : packed)
  })
  const url = new URL(`http://${host}/`)
  const options = { hosts: [host] }
  expect((await fetchOutside(url, { method: 'GET' }, options)).text).toBe(text)
  expect((await fetchOutside(new URL('/empty', url), { method: 'POST' }, options)).text).toBe('')
  const { size, body } = await fetchFile(url, options)
  // No size is told, because content-length counts the packed bytes while the body gives the
  // unpacked ones.
  expect([size, String(await buffer(body))]).toEqual([undefined, text])
  await expect(fetchOutside(url, { method: 'GET' }, { ...options, bytes: 50_000 })).rejects.toThrow('太大')
  await expect(fetchOutside(new URL('/broken', url), { method: 'GET' }, options)).rejects.toThrow('失败')
})

it('ends a circle of redirects', async () => {
  // Six requests arrive here, the first and five redirects, before the sixth answer leads to the
  // refusal.
  const host = await serve((_, response) => response.writeHead(302, { location: '/' }).end())
  await expect(
    fetchOutside(new URL(`http://${host}/`), { method: 'GET' }, { hosts: [host] }),
  ).rejects.toThrow('转向次数太多')
})
