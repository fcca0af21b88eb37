import { isOn } from '../../common/design'
import { parseRecord } from '../../common/record-text'
import { shortened } from '../../common/shortened'
import { eachInPieces, yieldToOthers } from '../core/pace'
import type { ServerSettings } from '../core/settings'
import { fetchOutside } from '../outside/fetch'
import { writeOutbox, type Outbox } from '../outside/outbox'
import { refuse, Refused, type CallContext } from '../core/operation'
import { pushIdsOf } from '../core/sessions'
import { noteDone, type Action } from './done-actions'
import { Pause, rememberedLookups } from './lookups'
import type { Actor } from './runs'

/** What an automatic node asks another server. */
export interface WebCall {
  /** The node's name, for whoever is told of a failure. */
  node: string
  address: string
  fields: Record<string, string>
}

/** What a flow does beyond this server. Nothing of it may happen while a transaction is open. */
export interface Outside {
  /** Undoes the work, and begins it anew once the other server has agreed; its refusal is one here. */
  ask(call: WebCall, action: Action): void
  /** Goes on at once; what fails is told to `onFailure`. */
  send(call: WebCall, onFailure: (reason: string) => void): void
  remind(outbox: Outbox, to: string, text: string): void
}

/** A trial reaches nobody. */
export const nowhere: Outside = { ask: () => undefined, send: () => undefined, remind: () => undefined }

/** Ends the transaction at a call that must be made first. */
class Unanswered extends Error {
  constructor(
    readonly call: WebCall,
    readonly action: Action,
  ) {
    super(call.address)
  }
}

const longestWait = 20_000

/** What other servers are being asked. Two people who decide at the same moment, or one who does so twice, share it. */
const questions = new Map<string, Promise<void>>()

/**
 * Runs work that may ask other servers, and gives the operation's answer. Transactions can't wait: at a question the work
 * is undone, the question asked, and the work run again, which finds noted what was agreed to. It makes way for others in
 * the same manner when it looks much up. Whatever nobody waits for goes out when the work is stored.
 */
export async function withOutside<Result>(
  { db, settings, now, user, keepAnswer }: CallContext,
  work: (actor: Actor) => Result,
): Promise<Result> {
  const lookups = rememberedLookups(db, true)
  for (;;) {
    const later: (() => unknown)[] = []
    const outside: Outside = {
      ask(call, action) {
        throw new Unanswered(call, action)
      },
      send(call, onFailure) {
        later.push(() => post(settings, call).catch((error: unknown) => onFailure((error as Error).message)))
      },
      remind(outbox, to, text) {
        later.push(() => {
          const phones = outbox === 'app' ? { phones: pushIdsOf(db, to) } : {}
          writeOutbox(settings, outbox, { to, text, ...phones }, now)
        })
      },
    }
    try {
      const result = db.transaction(() => {
        const result = work({ person: user.code, now, outside, lookups })
        keepAnswer?.(result)
        return result
      })
      // Thousands may have to be reminded.
      await eachInPieces(later, (each) => void each())
      return result
    } catch (error) {
      if (error instanceof Pause) {
        await yieldToOthers()
        continue
      }
      if (!(error instanceof Unanswered)) throw error
      await agreement({ db, settings }, error)
    }
  }
}

/** A yes is noted at once: it holds even if the work fails after all, or this server stops before it is stored. */
function agreement(
  { db, settings }: Pick<CallContext, 'db' | 'settings'>,
  { call, action }: Unanswered,
): Promise<void> {
  const name = JSON.stringify(action)
  const question =
    questions.get(name) ??
    post(settings, call)
      .then(() => noteDone(db, action))
      .finally(() => questions.delete(name))
  questions.set(name, question)
  return question
}

/** Asks another server, which has to agree. */
async function post(settings: ServerSettings, call: WebCall): Promise<void> {
  try {
    await ask(settings, call)
  } catch (error) {
    if (!(error instanceof Refused)) throw error
    refuse(`节点“${call.node}”调用外部服务失败：${error.message}`)
  }
}

async function ask({ relayHosts: hosts }: ServerSettings, { address, fields }: WebCall): Promise<void> {
  const request = {
    method: 'POST',
    body: new URLSearchParams(fields).toString(),
    contentType: 'application/x-www-form-urlencoded',
  }
  const url = new URL(address)
  const { status, text } = await fetchOutside(url, request, { hosts, milliseconds: longestWait })
  const answer = status < 400 ? readAnswer(text) : undefined
  if (!answer) return refuse(`${url.host} 的应答无效`)
  if (!isOn(answer.bsuc)) refuse(`${url.host}：${shortened(answer.msg ?? '没有同意')}`)
}

function readAnswer(text: string): { bsuc?: unknown; msg?: string } | undefined {
  try {
    return parseRecord(text) ?? undefined
  } catch {
    return undefined
  }
}
