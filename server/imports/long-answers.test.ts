/*
 * Asks each operation twice under one request name and expects the second answer to equal the
 * first, with all 1000 rows.
 */
import { afterAll, expect, it } from 'vitest'
import { requestHeader } from '../../common/request-names'
import { startTestServer } from '../testing'

const server = startTestServer()
afterAll(() => server.stop())

it.each(['uploadimportdatacheck', 'savebatchimportdata'])(
  '%s gives a repeat the whole answer',
  async (name) => {
    const person = server.signIn('sunyue')
    // Each row has its own link and so is a record of its own; the long names make the answer big.
    const rows = Array.from({ length: 1000 }, (_, at) => ({
      link_id: String(at),
      ccode: `NEW${at}`,
      cname: '名'.repeat(100),
    }))
    // `savekey` follows the request name, so a repeated save names the same import.
    const ask = async (operation: string, request: string) => {
      const sent = { vo: 'customer', data: JSON.stringify(rows), savekey: request }
      const answer = await server.ask(operation, sent, { ...person, [requestHeader]: request })
      return answer.json<{ result: unknown[] }>()
    }
    // From now on their codes are taken, so that all rows come back with what is wrong.
    await ask('savebatchimportdata', 'former-1 1')
    const first = await ask(name, `${name}-1 1`)
    expect(first.result).toHaveLength(1000)
    expect(await ask(name, `${name}-1 1`)).toEqual(first)
  },
)
