import { isRefused } from '../../common/reply'
import { requestHeader } from '../../common/request-names'
import type { Db } from './database'
import { bodyOf, RawReply, Reply } from './operation'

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

/**
 * Does named work once: a repeat gets the answer of the first time, and waits for it while that is under way. What was
 * refused has changed nothing, so it is tried again.
 */
export function createKeptAnswers(db: Db) {
  const underWay = new Map<string, Promise<unknown>>()

  return async function answerOnce(request: NamedRequest, work: () => unknown): Promise<unknown> {
    const key = JSON.stringify([request.person, request.name])
    while (underWay.has(key)) await underWay.get(key)
    const kept = findAnswer(db, request)
    if (kept) return readAnswer(kept.answer)
    // Together with the work, so that not even the end of the server comes between them.
    const answer = db.transaction(() => {
      const answer = work()
      if (!(answer instanceof Promise)) keep(db, request, answer)
      return answer
    })
    if (!(answer instanceof Promise)) return answer
    const done = answer.then((late: unknown) => {
      keep(db, request, late)
      return late
    })
    underWay.set(
      key,
      done.catch(() => undefined),
    )
    return done.finally(() => underWay.delete(key))
  }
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

function findAnswer(db: Db, { person, name, attempt, subject }: NamedRequest): KeptAnswer | undefined {
  const kept = db.one<KeptAnswer>(
    'select id, attempt, subject, answer from answers where person = ? and request = ?',
    person,
    name,
  )
  if (!kept || attempt <= kept.attempt) return kept
  // Who has undone it meanwhile wants it done anew.
  const isUndone = db.one(
    'select 1 from answers where person = ? and subject = ? and id > ?',
    person,
    subject,
    kept.id,
  )
  return isUndone ? undefined : kept
}

function keep(db: Db, { person, name, attempt, subject, now }: NamedRequest, answer: unknown): void {
  const text = answerText(answer)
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
