import { hear } from '@common/heard'
import { decided, TransportError } from './transport-error'

/** Operations that answer without an envelope, with something that nobody reads, or with nothing at all. */
const bareAnswers = new Set(
  'getuserdeffilter getuserdefcolumndata sysrun_getvofieldenum sysrun_getvofields sysrun_getvofields1 sysrun_publicfun pwdrule sysrun_saveprintvoucherkey savetemp dataCore_nodedata'.split(
    ' ',
  ),
)

/** A reply has one of these at least: lists and decisions come without `bsuc`. */
const replyFields = ['bsuc', 'success', 'result', 'data']

/**
 * The reply in what came for an operation. Gateways and hotel networks answer with pages of their own and a good
 * status, and answers break off: since only an explicit no is a refusal, all that would pass for a success.
 */
export async function readReply(name: string, body: unknown): Promise<unknown> {
  if (typeof body === 'string' && /^\s*</.test(body)) throw new TransportError('garbled')
  if (name === 'sysrun_getcss') return body
  const isBare = bareAnswers.has(name)
  const reply = typeof body === 'string' && /^\s*[[{]/.test(body) ? await readText(body) : body
  if (isBare || isReply(reply)) return decided(hear(reply))
  throw new TransportError('garbled')
}

/** For stored scripts, which read replies of any form. From an address, or by `callwebapi`, they may want a page. */
export function isForeignPage(name: string, body: unknown): boolean {
  const isReplied = /^\w+$/.test(name) && name !== 'callwebapi'
  return isReplied && typeof body === 'string' && /^\s*<(!doctype|html)\b/i.test(body)
}

function isReply(body: unknown): boolean {
  return typeof body === 'object' && body !== null && replyFields.some((field) => field in body)
}

/** Some servers send record text, whose reader loads when it is needed. */
async function readText(text: string): Promise<unknown> {
  const { parseRecord } = await import('@common/record-text')
  try {
    return parseRecord(text)
  } catch {
    throw new TransportError('garbled')
  }
}
