// How long one person's list takes at worst while another person asks for as much as the server lets them.
import { setTimeout } from 'node:timers/promises'
import { createCipher } from '../../common/encoding'
import { password, type TestServer } from '../harness'
import { note } from './figures'

type Fields = Record<string, string>

export async function waitBesideHostileRequests(server: TestServer): Promise<void> {
  const settings = await (await fetch(`${server.origin}/zolva/settings.js`)).text()
  const { encode } = createCipher(/"encodingKey":"([^"]+)"/.exec(settings)?.[1] ?? '')

  /** Bodies are made beforehand and replies thrown away, so that the waits are the server's own. */
  function request(cookie: string, name: string, fields: Fields): () => Promise<Response> {
    const body = Buffer.from(new URLSearchParams(fields).toString())
    const headers = { cookie, 'content-type': 'application/x-www-form-urlencoded' }
    return async () => {
      const reply = await fetch(`${server.origin}/plat/${name}`, { method: 'POST', headers, body })
      await reply.body?.pipeTo(new WritableStream())
      if (!reply.ok) throw new Error(`${name} answered ${reply.status}`)
      return reply
    }
  }

  async function signIn(person: string) {
    const fields = { userinfo: encode(`${person}&${encode(password)}&`), check: '1' }
    const { headers } = await request('', 'sysrun_applogin', fields)()
    const cookie = headers.getSetCookie()[0]?.split(';')[0]
    if (!cookie) throw new Error(`${person} was not signed in`)
    return (name: string, fields: Fields) => request(cookie, name, fields)
  }

  const orders = (await signIn('chenhai'))('sysrun_getvolistdata', { typeid: 'order_list' })
  const hostile = await signIn('hezuo')
  const stock = (fields: Fields) => hostile('sysrun_getvolistdata', { typeid: 'stock_list', ...fields })
  const longFilter = stock({ lockwhere: encode(Array(400).fill(`iprice like '%x1%'`).join(' or ')) })
  const sentRows = Array.from({ length: 200_000 }, (_, row) => ({
    code: `C${row}`,
    note: '注'.repeat(40),
    row,
  }))
  await stock({ listkey: 'stock' })()

  const loads = {
    nothing: () => setTimeout(500),
    'a filter of 400 parts': longFilter,
    '20 such filters at once': () => Promise.all(Array.from({ length: 20 }, longFilter)),
    'a filter of 10,000 values': stock({ lockwhere: encode(`keyid in (${Array(10_000).fill(1).join()})`) }),
    'a filter of 400 KB': stock({ lockwhere: encode(`ccode = '${"''".repeat(200_000)}'`) }),
    'a sort of 15,000 columns': stock({ sort: JSON.stringify(Array(15_000).fill({ property: 'ccode' })) }),
    '100,000 rows on one page': stock({ limit: '100000' }),
    'their export': hostile('download_list', { listkey: 'stock' }),
    'their print': hostile('doprint', { type: 'listprint', listkey: 'stock' }),
    'their cross table': hostile('analysereport', { listkey: 'stock', by: 'ccode', across: 'ccode' }),
    '200,000 rows sent for analysis': hostile('Sysrun_savemddata', {
      data: encode(JSON.stringify(sentRows)),
      guid: encode('sent'),
    }),
    'their analysis': hostile('analysereport', { flag: 'sent', by: 'note', sum: 'row' }),
  }
  for (const [name, load] of Object.entries(loads)) {
    note({ [`longest list beside ${name}`]: await longestWait(orders, load) })
  }
}

async function longestWait(ask: () => Promise<unknown>, load: () => Promise<unknown>): Promise<number> {
  const state = { isLoaded: true }
  let longest = 0
  async function keepAsking(): Promise<void> {
    while (state.isLoaded) {
      const start = performance.now()
      await ask()
      longest = Math.max(longest, performance.now() - start)
      await setTimeout(5)
    }
  }
  await Promise.all([load().finally(() => (state.isLoaded = false)), keepAsking()])
  return longest
}
