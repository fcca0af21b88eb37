import { isOn } from '../../common/design'
import { Fault } from '../../common/fault'
import { recordIn } from '../../common/record-text'
import { say, type Words } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import { whenFree } from '../core/database'
import { failureLine } from '../core/log'
import { Pause, rememberedLookups } from '../core/lookups'
import { eachInPieces, yieldToOthers } from '../core/pace'
import type { ServerSettings } from '../core/settings'
import { fetchOutside } from '../outside/fetch'
import { writeOutbox, type Outbox } from '../outside/outbox'
import { onceAtATime, type UnderWay } from '../core/once-at-a-time'
import { refuse, Refused, type CallContext } from '../core/operation'
import { oneAfterAnother } from '../core/said'
import { pushIdsOf } from '../core/sessions'
import { noteAsked, noteDone, type Action } from './done-actions'
import { titleOf, type Actor, type Run } from './runs'

/** What an automatic node asks another server. */
interface WebCall {
  /** The record's name, for whoever is told of a failure. */
  record: Words
  node: string
  address: string
  fields: Record<string, string>
}

export interface Question {
  call: WebCall
  action: Action
}

/** What a flow does beyond this server. Nothing of it may happen while a transaction is open. */
export interface Outside {
  /** Undoes the work, and begins it anew once the other server has agreed; its refusal is one here. */
  ask(question: Question): void
  /** Goes on at once, and tells later what has come of it. */
  send(call: WebCall, end: { done: () => void; failed: (reason: Words) => void }): void
  remind(outbox: Outbox, to: string, text: string): void
}

/** A trial reaches nobody. */
export const nowhere: Outside = { ask: () => undefined, send: () => undefined, remind: () => undefined }

/** Ends the transaction where others must be asked first. */
export class Unanswered extends Error {
  constructor(readonly questions: Question[]) {
    super(questions.map(({ call }) => call.address).join())
  }
}

const longestWait = 20_000

/** What other servers are being asked. Two people who decide at the same moment, or one who does so twice, share it. */
const questions: UnderWay = new Map()

/** What others are about to agree to is neither withdrawn nor refused meanwhile. */
export function checkUnasked({ record_key: key, ...run }: Pick<Run, 'record_key' | 'title' | 'said'>): void {
  const isAsked = [...questions.keys()].some((name) => (JSON.parse(name) as Action).record_key === key)
  if (isAsked) refuse(say`${titleOf(run)}正在等待外部服务的答复，请稍后再试`)
}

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
      ask(question) {
        throw new Unanswered([question])
      },
      send(call, { done, failed }) {
        later.push(() =>
          post(settings, call).then(
            () => whenFree(db, done),
            (error: unknown) =>
              whenFree(db, () => failed(error instanceof Fault ? error.reason : (error as Error).message)),
          ),
        )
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
      await sendAll(later)
      return result
    } catch (error) {
      if (error instanceof Pause) {
        await yieldToOthers()
        continue
      }
      if (!(error instanceof Unanswered)) throw error
      await agreements({ db, settings }, error.questions)
    }
  }
}

/** Thousands may have to be reminded. What can't go out keeps nothing else back: the decision is stored. */
const sendAll = (later: (() => unknown)[]): Promise<void> => eachInPieces(later, (each) => void sendOne(each))

async function sendOne(send: () => unknown): Promise<void> {
  try {
    await send()
  } catch (error) {
    console.error(failureLine('after a decision', error, new Date()))
  }
}

type Asker = Pick<CallContext, 'db' | 'settings'>

const askedAtOnce = 10

/** Whoever decides on many records at once reads which of them others refuse. After a refusal nobody else is asked. */
async function agreements(asker: Asker, questions: Question[]): Promise<void> {
  for (const { action } of questions) noteAsked(asker.db, action)
  for (let first = 0; first < questions.length; first += askedAtOnce) {
    const asked = questions.slice(first, first + askedAtOnce)
    const answers = await Promise.allSettled(asked.map((question) => agreement(asker, question)))
    const faults = answers.flatMap((answer) => {
      if (answer.status === 'fulfilled') return []
      if (answer.reason instanceof Refused) return answer.reason.reason
      throw answer.reason
    })
    if (faults.length) refuse(oneAfterAnother(faults))
  }
}

/** A yes is noted at once: it holds even if the work fails after all, or this server stops before it is stored. */
const agreement = ({ db, settings }: Asker, { call, action }: Question): Promise<void> =>
  onceAtATime(questions, JSON.stringify(action), () =>
    post(settings, call).then(() => whenFree(db, () => noteDone(db, action))),
  )

/** Asks another server, which has to agree. */
async function post(settings: ServerSettings, call: WebCall): Promise<void> {
  try {
    await ask(settings, call)
  } catch (error) {
    if (!(error instanceof Refused)) throw error
    refuse(say`${call.record}的节点“${call.node}”调用外部服务失败：${error.reason}`)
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
  const answer = status < 400 ? recordIn<{ bsuc?: unknown; msg?: string } | null>(text) : undefined
  if (!answer) return refuse(say`${url.host} 的应答无效`)
  if (!isOn(answer.bsuc)) refuse(say`${url.host}：${shortened(answer.msg ?? '没有同意')}`)
}
