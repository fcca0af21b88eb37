/*
 * Checks that a condition sent by a client can narrow a locked list but not widen it. Each
 * condition goes two ways: to the reference operation, which has its own restriction, and joined
 * with the opener's lock to the list operation. Both ways must end alike, with all the locked
 * rows, none, or a refusal.
 */
import { afterAll, expect, it } from 'vitest'
import { joinConditions } from '../../common/condition/join'
import { printComparison, printConstant } from '../../common/condition/print'
import { startTestServer } from '../testing'

const server = startTestServer()
const salesman = server.signIn('lina')
const { encode } = server.cipher
afterAll(server.stop)

// The reference type offers active customers only; the opener of the list locks it to those of level "A".
server.db.run("update vo_customer set bactive = (clevel = 'A')")
const lock = "m.clevel = 'A'"
/**
 * Active customers are exactly those of level A here, so this number holds for both ways.
 */
const locked = server.db.all("select 1 from vo_customer where clevel = 'A'").length

/** The levels of the rows that come; nothing after a refusal. */
async function levels(name: string, asked: Record<string, string>): Promise<string[] | undefined> {
  // The high limit keeps the page size from cutting the rows that are counted.
  const reply = await server.ask(name, { ...asked, limit: '1000' }, salesman)
  expect(reply.statusCode).toBe(200)
  return reply.json<{ data?: { clevel: string }[] }>().data?.map(({ clevel }) => clevel)
}

const underOwnLock = (where: string) => levels('referdata', { reftype: 'customer', where: encode(where) })

async function underOpenersLock(where: string) {
  let joined: string
  try {
    // Joining throws for a condition it does not accept. That counts as a refusal, like an answer
    // without data.
    joined = joinConditions({ lock, where })
  } catch {
    return undefined
  }
  return levels('sysrun_getvolistdata', { typeid: 'customer_list', lockwhere: encode(joined) })
}

const all = "ccode != ''"
const none = "ccode = 'x'"

// Brackets, quotes and the word or inside a constant are only text, so they neither close the
// lock's bracket nor add a choice. Conditions that leave their own bracket, hold comments or go on
// with another statement are refused.
it.each<[string, 'all' | 'none' | 'refused']>([
  [`or ${all}`, 'all'],
  [`and (or ${all})`, 'all'],
  [`${none} or ${all}`, 'all'],
  [`${none}OR(${all})`, 'all'],
  [`${none}or{ccode}!=''`, 'all'],
  [`${none}\u3000or\n${all}`, 'all'],
  [`ccode is null or{ccode}is not null`, 'all'],
  [`(${none}) or (${all})`, 'all'],
  [`false or not false`, 'all'],
  [`ccode = '(' or ${all} or ccode = ')'`, 'all'],
  [`ccode = 'it''s (' or ${all}`, 'all'],
  [`ccode = '\\' or ${all}`, 'all'],
  [`clevel = 'B' or bactive = 0`, 'none'],
  [`not (clevel = 'A')`, 'none'],
  [`ccode ${printComparison("like N'%*%'", `') or (${all} or ccode = '`)}`, 'none'],
  [`ccode ${printComparison("=N'*'", `$\` or ${all} or ccode = $'`)}`, 'none'],
  [`ccode = ${printConstant(`\\' or ${all} --`)}`, 'none'],
  [`${none}) or (${all}`, 'refused'],
  [`and (${none})) or ((${all})`, 'refused'],
  [`${none}' or ${all}`, 'refused'],
  [`${none} or 1=1`, 'refused'],
  [`icredit = 1or ${all}`, 'refused'],
  [`${none} /* ( */ ) or (${all} /* ) */`, 'refused'],
  [`${all} --`, 'refused'],
  [`{(} = 1) or ({)} = 1 or ${all}`, 'refused'],
  [`{ccode" != '' or "ccode} != ''`, 'refused'],
  [`${none} union select * from vo_customer`, 'refused'],
  [`${none}; delete from vo_customer`, 'refused'],
  [`ccode in (select ccode from vo_customer)`, 'refused'],
])('stays within the lock with %j: %s', async (where, outcome) => {
  // An empty array means that the condition was accepted and found nothing, undefined that it was
  // refused.
  const wanted = { all: Array<string>(locked).fill('A'), none: [], refused: undefined }[outcome]
  expect(await underOwnLock(where)).toEqual(wanted)
  expect(await underOpenersLock(where)).toEqual(wanted)
})
