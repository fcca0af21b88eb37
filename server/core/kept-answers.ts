import { isRefused } from '../../common/reply'
import { requestHeader } from '../../common/request-names'
import type { Db } from './database'
import { bodyOf, operation, RawReply, refuse, Reply, required } from './operation'

/** A request that its sender has named, and what it changes. */
export interface NamedRequest {
  person: string
  name: string
  /** Counts what the sender does again because no answer came. What a browser sends again by itself has the same number. */
  attempt: number
  subject: string
  now: Date
}

interface KeptAnswer {
  id: number
  attempt: number
  subject: string
  answer: string
}

const day = 86_400_000
/** In characters. Whatever answers more tells the same when it is done twice. */
const largestKept = 256 * 1024

/** Nothing when the sender has not named the request. */
export function readName(
  headers: Record<string, unknown>,
): Pick<NamedRequest, 'name' | 'attempt'> | undefined {
  const [, name, attempt] = /^([\w-]{1,100}) (\d{1,9})$/.exec(String(headers[requestHeader])) ?? []
  return name ? { name, attempt: Number(attempt) } : undefined
}

export const keptAnswerOperations = [
  operation(
    'sysrun_earlieranswer',
    { fields: { request: required }, right: 'user' },
    async ({ request }, { user, now, findEarlier }) => {
      const named = readName({ [requestHeader]: request }) ?? refuse('参数 request 无效')
      return { answer: (await findEarlier({ ...named, person: user.code, now })) ?? null }
    },
  ),
]

/** In place of what was changed, for a request that must not be worked any more. */
const nothing = ''
const tooLate = { bsuc: false, msg: '请求到达得太晚，操作没有进行' }

export function createKeptAnswers(db: Db) {
  const underWay = new Map<string, Promise<unknown>>()
  const keepAnswer = (request: NamedRequest, answer: unknown) => keep(db, request, answerText(answer))
  const keyOf = ({ person, name }: Pick<NamedRequest, 'person' | 'name'>) => JSON.stringify([person, name])

  /**
   * Does named work once: a repeat gets the answer of the first time, and waits for it while that is under way. What was
   * refused has changed nothing, so it is tried again.
   */
  async function answerOnce(request: NamedRequest, work: () => unknown): Promise<unknown> {
    const key = keyOf(request)
    while (underWay.has(key)) await underWay.get(key)
    const kept = findAnswer(db, request)
    if (kept) return readAnswer(kept.answer)
    // Together with the work, so that not even the end of the server comes between them.
    const answer = db.transaction(() => {
      const answer = work()
      if (!(answer instanceof Promise)) keepAnswer(request, answer)
      return answer
    })
    if (!(answer instanceof Promise)) return answer
    const done = answer.then((late: unknown) => {
      keepAnswer(request, late)
      return late
    })
    underWay.set(
      key,
      done.catch(() => undefined),
    )
    return done.finally(() => underWay.delete(key))
  }

  /**
   * What somebody was answered who has heard nothing. Without an answer nothing was changed, and nothing will be: a request
   * that is still on its way comes too late.
   */
  async function findEarlier(asked: Omit<NamedRequest, 'subject'>): Promise<unknown> {
    const key = keyOf(asked)
    while (underWay.has(key)) await underWay.get(key)
    const request = { ...asked, subject: nothing }
    const kept = findAnswer(db, request)
    if (!kept) keep(db, request, JSON.stringify({ body: tooLate }))
    return kept?.subject ? bodyOf(readAnswer(kept.answer)) : undefined
  }

  return { answerOnce, keepAnswer, findEarlier }
}

interface StoredAnswer {
  /** Of a `RawReply`, whose body is a text. */
  headers?: RawReply['headers']
  body: unknown
}

/** Nothing for what is not kept. */
function answerText(answer: unknown): string | undefined {
  const isRaw = answer instanceof RawReply
  const body = isRaw ? answer.body : bodyOf(answer)
  if (isRefused(body) || (isRaw && typeof body !== 'string')) return undefined
  return JSON.stringify({ body, ...(isRaw && { headers: answer.headers }) } satisfies StoredAnswer)
}

function readAnswer(text: string): Reply | RawReply {
  const { headers, body } = JSON.parse(text) as StoredAnswer
  return headers ? new RawReply(body as string, headers) : new Reply(body)
}

function findAnswer(
  db: Db,
  { person, name, attempt }: Omit<NamedRequest, 'subject'>,
): KeptAnswer | undefined {
  const kept = db.one<KeptAnswer>(
    'select id, attempt, subject, answer from answers where person = ? and request = ?',
    person,
    name,
  )
  if (!kept || attempt <= kept.attempt) return kept
  // Who has undone it meanwhile wants it done anew.
  const isUndone =
    kept.subject === nothing ||
    db.one('select 1 from answers where person = ? and subject = ? and id > ?', person, kept.subject, kept.id)
  return isUndone ? undefined : kept
}

function keep(db: Db, { person, name, attempt, subject, now }: NamedRequest, text: string | undefined): void {
  if (!text || text.length > largestKept) return
  db.run('delete from answers where answered < ?', new Date(now.getTime() - day).toISOString())
  db.run(
    'insert or replace into answers (person, request, attempt, subject, answer, answered) values (?, ?, ?, ?, ?, ?)',
    person,
    name,
    attempt,
    subject,
    text,
    now.toISOString(),
  )
}
