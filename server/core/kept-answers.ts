import { isRefused } from '../../common/reply'
import { requestHeader } from '../../common/request-names'
import { untilFree, whenFree, type Db } from './database'
import { bodyOf, operation, RawReply, refuse, Refused, Reply, required, type Change } from './operation'
import { insertRow, storeRow } from './rows'

/** A request that its sender has named. */
export interface NamedRequest {
  person: string
  name: string
  /** Counts the presses that follow a lost answer. What a browser sends again by itself has the same number. */
  attempt: number
  now: Date
}

const day = 86_400_000
/** In characters. Of a longer answer is kept that it was too long. */
const largestKept = 64 * 1024
/** Of another server's. Some pages read from there all day. */
const largestRaw = 8 * 1024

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

const tooLong = { bsuc: false, msg: '操作已经完成，但应答太长，没有保留' }
const tooLate = new Reply({ bsuc: false, msg: '请求到达得太晚，操作没有进行' })

export function createKeptAnswers(db: Db) {
  const underWay = new Map<string, Promise<unknown>>()
  const keyOf = ({ person, name }: NamedRequest) => JSON.stringify([person, name])

  async function answer(request: NamedRequest, change: Change, work: () => unknown): Promise<unknown> {
    const kept = findAnswer(db, request)
    if (kept && request.attempt <= kept.attempt) return kept.answer ?? tooLate
    if (!kept?.answer) return doAndKeep(db, request, work)
    if (change === 'once') return kept.answer
    // What somebody else has undone meanwhile is done anew, and what is done already was done by the first press.
    try {
      const answer = await doAndKeep(db, request, work)
      return isNo(answer) ? kept.answer : answer
    } catch (error) {
      if (error instanceof Refused) return kept.answer
      throw error
    }
  }

  return {
    /**
     * Does named work once: a repeat gets the answer of the first time, and waits for it while that is under way. What was
     * refused has changed nothing, so it is tried again.
     */
    async answerOnce(request: NamedRequest, change: Change, work: () => unknown): Promise<unknown> {
      const key = keyOf(request)
      while (underWay.has(key)) await underWay.get(key)
      const answered = answer(request, change, work).finally(() => underWay.delete(key))
      underWay.set(
        key,
        answered.catch(() => undefined),
      )
      return answered
    },

    /**
     * What somebody was answered who has heard nothing. Without an answer nothing was changed, and nothing will be: a
     * request that is still on its way comes too late.
     */
    async findEarlier(request: NamedRequest): Promise<unknown> {
      const key = keyOf(request)
      await untilFree(db)
      while (underWay.has(key)) await underWay.get(key)
      endTries(db, request)
      const answer = findAnswer(db, request)?.answer
      return answer && bodyOf(answer)
    },
  }
}

async function doAndKeep(db: Db, request: NamedRequest, work: () => unknown): Promise<unknown> {
  const answer = db.transaction(() => {
    const answer = work()
    // Together with the work, so that not even the end of the server comes between them.
    if (!(answer instanceof Promise)) keepAnswer(db, request, answer)
    return answer
  })
  if (!(answer instanceof Promise)) return answer
  const late: unknown = await answer
  await whenFree(db, () => keepAnswer(db, request, late))
  return late
}

const isNo = (answer: unknown) => answer instanceof Reply && isRefused(answer.body)

interface StoredAnswer {
  body: unknown
  /** Of a `RawReply`, whose body is a text. */
  headers?: RawReply['headers']
}

interface KeptAnswer {
  attempt: number
  /** Nothing for what must not be done any more. */
  answer?: Reply | RawReply
}

function findAnswer(db: Db, { person, name }: NamedRequest): KeptAnswer | undefined {
  const kept = db.one<{ attempt: number; answer: string }>(
    'select attempt, answer from answers where person = ? and request = ?',
    person,
    name,
  )
  if (!kept?.answer) return kept && { attempt: kept.attempt }
  const { body, headers } = JSON.parse(kept.answer) as StoredAnswer
  return {
    attempt: kept.attempt,
    answer: headers ? new RawReply(String(body), headers) : new Reply(body),
  }
}

export function keepAnswer(db: Db, request: NamedRequest, answer: unknown): void {
  const isRaw = answer instanceof RawReply
  if (isNo(answer) || (isRaw && typeof answer.body !== 'string')) return
  const stored: StoredAnswer = isRaw
    ? { body: answer.body, headers: answer.headers }
    : { body: bodyOf(answer) }
  const text = JSON.stringify(stored)
  const short: StoredAnswer = { ...stored, body: isRaw ? JSON.stringify(tooLong) : tooLong }
  store(db, request, text.length > (isRaw ? largestRaw : largestKept) ? JSON.stringify(short) : text)
}

/** Neither this try nor an earlier one is worked any more. */
function endTries(db: Db, { person, name, attempt, now }: NamedRequest): void {
  const ended = { person, request: name, attempt, answer: '', answered: now.toISOString() }
  insertRow(db, 'answers', ended, 'on conflict do update set attempt = max(attempt, excluded.attempt)')
}

/** What is called off must not be done any more: it may still be on its way. */
export const callOff = (db: Db, request: NamedRequest): void => store(db, request, '')

export function isCalledOff(db: Db, request: NamedRequest): boolean {
  const kept = findAnswer(db, request)
  return kept !== undefined && !kept.answer
}

function store(db: Db, { person, name, attempt, now }: NamedRequest, text: string): void {
  db.run('delete from answers where answered < ?', new Date(now.getTime() - day).toISOString())
  const entry = { attempt, answer: text, answered: now.toISOString() }
  storeRow(db, 'answers', { person, request: name }, entry)
}
