import type { Readable } from 'node:stream'
import type { Multipart } from '@fastify/multipart'
import type { Cipher } from '../../common/encoding'
import type { AnyOperationName, Answer, Sends } from '../../common/operations'
import { parseRecord, parseStrictRecord } from '../../common/record-text'
import type { OpReply } from '../../common/reply'
import { say } from '../../common/sentence'
import type { Db } from './database'
import { parseLongJson, shortText } from './long-json'
import { refuse, Refused, refuseUnknown } from './refusal'
import type { ServerSettings } from './settings'
import type { Turns } from './turns'

export { refuse, Refused, refuseUnknown }

/** Reads one field of a request. Missing fields arrive as the empty text. */
export type Field<T> = (value: string, name: string) => T | Promise<T>
export type Fields = Record<string, Field<unknown>>
export type ValuesOf<F extends Fields> = { [Name in keyof F]: Awaited<ReturnType<F[Name]>> }

/** Everyone ("open"), everyone who is signed in ("user"), people who design applications, administrators. */
export type Right = 'open' | 'user' | 'designer' | 'admin'

export interface User {
  code: string
  name: string
  rights: Right[]
  /** The code of the company in which they work now; some can switch. */
  company: string
  /** Of a guest: nothing else tells one from another. */
  address?: string
}

/** Whoever has no session. */
export const guest: User = { code: '', name: '', rights: [], company: '' }

/** What a request says about its session, which may be over. A cookie alone names no person. */
export interface SessionClaim {
  info: string
  person?: string
}

/** The date under which somebody wants to work. It holds for the day on which they chose it: after that it is today. */
export interface ChosenDate {
  /** Empty: today. */
  date: string
  chosenOn: string
}

export interface CallContext<Caller = User> {
  db: Db
  settings: ServerSettings
  user: Caller
  now: Date
  /** "YYYY-MM-DD": today, unless the session's person has chosen another date for today. In the phone app always today. */
  businessDate: string
  /** The caller's address. */
  ip: string
  /** Fields that are not declared one by one, for operations that take "the caller's fields". */
  rest: Record<string, string>
  /** The length of the request in characters: what is remembered of it holds memory in step with that. */
  requestSize: number
  /** The value encoding, for single encoded values among plain ones. */
  cipher: Cipher
  claim: SessionClaim
  cookie: (name: string) => string
  /** An empty value takes the cookie away. Without a number of days it goes when the browser closes. */
  setCookie: (name: string, value: string, days?: number) => void
  /** Starts a session, gives the browser its cookie and returns the session flag. */
  signIn: (person: string, chosenDate?: ChosenDate) => string
  /** Whatever takes much memory or time waits here first, for a turn that ends with the answer. */
  takeTurn: (turns?: Turns) => Promise<void>
  /** Comes when the caller has hung up, for work that nobody else needs. */
  hangUp: () => AbortSignal
  /** For work that goes on when its transaction has ended: in there it keeps its answer for whoever asks again. */
  keepAnswer?: (answer: unknown) => void
  /** What a request was answered, by its name. */
  findEarlier: (asked: { person: string; name: string; attempt: number; now: Date }) => Promise<unknown>
  /** Answers an address below this server's own base as a request of the same caller; others give nothing. */
  own: (url: URL, request: OwnRequest) => Promise<RawReply> | undefined
  /** The parts of a multipart body as they arrive; other requests have none. */
  parts?: (options: { limits: FormLimits }) => AsyncIterable<Multipart>
}

interface FormLimits {
  files: number
  /** The largest file and the largest plain field, in bytes. */
  fileSize: number
  fieldSize: number
}

export interface OwnRequest {
  method: 'GET' | 'POST'
  body?: string
  contentType?: string
}

/**
 * What happens when somebody presses again because no answer came: what must be done "once" gets the first answer, what may
 * be done "again" does the same as before, or is refused because it is done already.
 */
export type Change = 'once' | 'again'

export interface Declaration<F extends Fields> {
  fields?: F
  right: Right
  /** Strangers are answered too, as `guest`: the handler sees to it that they get what open forms show. */
  guests?: boolean
  /** Without a session of theirs, the field `userinfo` can name the user with their password. */
  userinfo?: boolean
  /** Values arrive as they are; without this they arrive encoded. */
  plain?: boolean
  /** The operation takes fields of the caller's choice, found in `rest`. */
  takesRest?: boolean
  /** The largest request body in bytes, where the usual limit is too small. Open operations take small ones only. */
  bodyLimit?: number
  /** A browser opens the address itself: refusals carry an error status and plain text. */
  page?: boolean
  /** Keeps the session alive also when a timer asks. */
  keepsAlive?: boolean
  /** The operation changes something: a repeat gets the first answer. */
  changes?: Change | undefined | ((values: never) => Change | undefined)
  /** It changes something, too, but sees to repeats itself. */
  changesUnnamed?: boolean
}

export interface Operation {
  name: string
  declaration: Declaration<Fields>
  run: (values: Record<string, unknown>, context: CallContext<User | undefined>) => unknown
}

/** What clients send, and nobody has declared here. */
type Undeclared<Name, F extends Fields> = Name extends AnyOperationName
  ? Exclude<keyof Sends<Name>, keyof F>
  : never

/** Takes all that clients send. */
type Whole<Name, F extends Fields> = [Undeclared<Name, F>] extends [never]
  ? unknown
  : { takesRest: true } | { fields: Record<Undeclared<Name, F>, Field<unknown>> }

type Given<Name> = Name extends AnyOperationName
  ? Result<Answer<Name>> | Promise<Result<Answer<Name>>>
  : unknown
type Result<Body> = Reply<Body> | RawReply | (Body extends OpReply<infer Value> ? Value | undefined : never)

/**
 * Declares an operation: nothing is reachable without a declaration. What it takes and answers stands in `common/operations`,
 * where clients call it by its name. The handler's value becomes `result` of the reply envelope, `reply(…)` fills the
 * envelope itself, `bare(…)` leaves it out, and `refuse(…)` says no.
 */
export function operation<
  Name extends string,
  F extends Fields = Record<never, never>,
  Needed extends Right = Right,
>(
  name: Name,
  declaration: Declaration<F> & { right: Needed } & Whole<Name, F>,
  handler: (
    values: ValuesOf<F>,
    context: CallContext<Needed extends 'open' ? User | undefined : User>,
  ) => Given<Name>,
): Operation {
  return { name, declaration, run: handler as Operation['run'] }
}

export class Reply<Body = unknown> {
  constructor(readonly body: Body) {}
}

/** An accepted envelope with more than `result`. */
export function reply<Envelope extends object>(
  envelope: Envelope,
): Reply<Envelope & { bsuc: true; msg: string }> {
  return new Reply({ bsuc: true, msg: '', ...envelope })
}

/** What a handler's value is on its way, unless it is a `RawReply`. */
export const bodyOf = (answer: unknown): unknown =>
  answer instanceof Reply ? answer.body : { bsuc: true, msg: '', result: answer }

/** A reply without envelope. */
export function bare<Body>(body: Body): Reply<Body> {
  return new Reply(body)
}

/** An answer that is no record: a file, a page, what another server said. */
export class RawReply {
  constructor(
    readonly body: string | Buffer | Readable,
    readonly headers: Record<string, string | number> = {},
    readonly status = 200,
  ) {}
}

const textUpTo =
  (longest: number) =>
  (value: string, name: string): string =>
    value.length > longest ? refuse(say`参数 ${name} 太长，最多 ${longest} 个字符`) : value.trim()

const filled =
  (read: (value: string, name: string) => string) =>
  (value: string, name: string): string =>
    read(value, name) || refuse(say`缺少参数 ${name}`)

/** Clients send it for other servers of the platform. */
export const unread = (): undefined => undefined

/** A name, key or code. It is short, so it may be stored with every row. */
export const text = textUpTo(1000)
export const required = filled(text)

/** What somebody writes to others, who may each get a copy. */
export const longestRemark = 10_000
export const remark = textUpTo(longestRemark)
export const requiredRemark = filled(remark)

/** As long as the request may be: for conditions, addresses and lists, which are not stored as they come. */
export const longText = textUpTo(Infinity)
export const requiredLongText = filled(longText)

/** A text kept with its surrounding blanks. */
export const rawText = (value: string): string => value

export const flag = (value: string): boolean => value === '1' || value === 'true'

/** More than anybody chooses at once. */
export const mostChosen = 5000

/** Codes or keys, joined by ",". */
export const commaList = (value: string): string[] => {
  const parts = value.split(',', mostChosen + 1)
  return parts.length > mostChosen ? refuse('参数太多') : parts.map((part) => part.trim()).filter(Boolean)
}

/** A list of anything. */
export const list: Field<unknown[]> = async (value, name) => {
  const parsed = await parseSent(value)
  return Array.isArray(parsed) ? parsed : refuse(say`参数 ${name} 不是有效的列表`)
}

export const records: Field<Record<string, unknown>[]> = async (value, name) => {
  const entries = await list(value, name)
  return isRecordList(entries) ? entries : refuse(say`参数 ${name} 不是有效的列表`)
}

export const record: Field<Record<string, unknown>> = async (value, name) => {
  const parsed = await parseSent(value || '{}')
  if (isRecord(parsed)) return parsed
  // Scripts that name no parameters send an empty list, too.
  return Array.isArray(parsed) && !parsed.length ? {} : refuse(say`参数 ${name} 不是有效的记录`)
}

/** No list: handlers go through the names of a record in one go, and a list may have millions of entries. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export const isRecordList = (value: unknown): value is Record<string, unknown>[] =>
  Array.isArray(value) && value.every(isRecord)

/** What a caller sent as the text of a record or a list; nothing when it is none. */
export async function parseSent(value: string): Promise<unknown> {
  try {
    // The looser notation is for what people write by hand: its parser takes a second for a megabyte.
    if (value.length <= shortText) return plainData(parseRecord(value))
    return await parseLongJson(value, (piece) => plainData(parseStrictRecord(piece)))
  } catch (error) {
    if (error instanceof Refused) throw error
    return undefined
  }
}

const deepest = 200

/** Handlers turn what was sent into texts and numbers, which fails on an own `toString` and on endless nesting. */
function plainData(value: unknown, depth = 0): unknown {
  if (typeof value !== 'object' || value === null) return value
  if (depth > deepest || Object.hasOwn(value, 'toString')) throw new SyntaxError('No plain data')
  for (const child of Object.values(value)) plainData(child, depth + 1)
  return value
}
