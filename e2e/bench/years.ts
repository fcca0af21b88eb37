// What people wait for most often, on the first day and after years of work.
import { execFileSync } from 'node:child_process'
import { createCipher } from '../../common/encoding'
import { password, TestServer } from '../harness'
import { median, printBeside } from './figures'

type Fields = Record<string, string>

/**
 * Rounds whose times are kept; the loop below runs two more ahead of them.
 */
const rounds = 15
const person = 'chenhai'

/**
 * Times the same acts on the caller's server and on a second one whose database `filled-years.ts`
 * has worked on. That script gets `platform.db` between a stop and the next start, so no server of
 * this function has the file open meanwhile.
 */
export async function compareYears(young: TestServer): Promise<void> {
  const old = new TestServer()
  try {
    await old.start()
    await old.stop()
    execFileSync(process.execPath, ['--import', 'tsx', 'e2e/bench/filled-years.ts', old.file('platform.db')])
    await old.start()
    // The awaits run one after the other, so the two servers are never measured at the same
    // moment.
    const [theirs, ours] = [await timesOf(young), await timesOf(old)]
    for (const [name, times] of ours)
      printBeside(
        `${name} after years, ms`,
        median(times),
        'on the first day',
        median(theirs.get(name) ?? []),
      )
  } finally {
    // Runs after a failed start or script too. The young server belongs to the caller and is left
    // as it is.
    await old.remove()
  }
}

async function timesOf(server: TestServer): Promise<Map<string, number[]>> {
  const settings = await (await fetch(`${server.origin}/zolva/settings.js`)).text()
  const { encode } = createCipher(/"encodingKey":"([^"]+)"/.exec(settings)?.[1] ?? '')
  const headers: Fields = { 'content-type': 'application/x-www-form-urlencoded' }
  const times = new Map<string, number[]>()

  // The text is read from a clone, because callers still take `json()` from the reply they get. A
  // time therefore covers the whole body, and an answer without success throws instead of counting
  // as a quick one.
  async function ask(operation: string, fields: Fields): Promise<Response> {
    const body = new URLSearchParams(fields).toString()
    const reply = await fetch(`${server.origin}/plat/${operation}`, { method: 'POST', headers, body })
    const text = await reply.clone().text()
    if (!text.includes('"bsuc":true')) throw new Error(`${operation}: ${text}`)
    return reply
  }

  const encoded = (fields: Fields): Fields =>
    Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, encode(value)]))
  // The password is encoded twice: by itself, and again as part of the whole string.
  const userinfo = encode(`${person}&${encode(password)}&`)
  const { headers: answered } = await ask('sysrun_applogin', { userinfo, check: '1' })
  // `ask` sends this same `headers` object each time, so the cookie set here goes with every later
  // request. Only the name and value before the first semicolon are kept.
  headers.cookie = answered.getSetCookie()[0]?.split(';')[0] ?? ''

  const list = (fields: Fields) =>
    ask('sysrun_getvolistdata', { typeid: 'order_list', limit: '50', ...fields })
  const save = (head: Fields, rows: Fields[] = []) => {
    const lists = { body: JSON.stringify({ order_lines: rows }), bodydel: '{}' }
    return ask(
      'sysrun_savevodata',
      encoded({ vo: 'order', formid: 'order', head: JSON.stringify(head), ...lists }),
    )
  }
  const saved = (await (await save({}, [{ cproduct: 'P0101' }])).json()) as { result: { KeyID: string } }
  const keyid = saved.result.KeyID
  const shown = (await (await list({})).json()) as { data: { ccode: string }[] }
  const ccode = shown.data[0]?.ccode ?? ''
  // The order matters: string keys are walked as written, so the second act directly follows the
  // save it is named after.
  const acts: Record<string, (round: number) => Promise<Response>> = {
    save: (round) => save({ keyid, cmemo: String(round) }),
    'first page right after a save': () => list({}),
    'first page': () => list({}),
    'next page': () => list({ start: '50' }),
    'page with a sum': () => list({ summarytype: 'server', summarycols: 'itotal' }),
    'search by number': () => list({ ccode }),
    record: () => ask('sysrun_voucherdata', encoded({ formid: 'order', key: keyid })),
    poll: () => ask('sysrun_getwebmsg', encoded({ sys_auto: '1' })),
    'messages of the phone': () => ask('sysrun_getappmsg', { code: person, page: '1' }),
    'tasks of the phone': () => ask('sysrun_mywork', { pagenum: '1', filter: '{}' }),
  }
  // Rounds -2 and -1 only warm up: 17 run and 15 are kept. The round is also the memo that `save`
  // writes, so no save repeats the one before.
  for (let round = -2; round < rounds; round++) {
    for (const [name, act] of Object.entries(acts)) {
      const start = performance.now()
      await act(round)
      if (round >= 0) times.set(name, [...(times.get(name) ?? []), performance.now() - start])
    }
  }
  return times
}
