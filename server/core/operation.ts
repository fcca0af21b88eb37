import type { Database } from 'libsql'
import { parseRecord } from '../../common/record-text'
import type { ServerSettings } from '../settings'

/** Reads one field of a request. Missing fields arrive as the empty text. */
export type Field<T> = (value: string, name: string) => T
export type Fields = Record<string, Field<unknown>>
export type ValuesOf<F extends Fields> = { [Name in keyof F]: ReturnType<F[Name]> }

/** Everyone ("open"), everyone who is signed in ("user"), people who design applications, administrators. */
export type Right = 'open' | 'user' | 'designer' | 'admin'

export interface User {
  code: string
  name: string
  rights: Right[]
}

export interface CallContext<Caller = User> {
  db: Database
  settings: ServerSettings
  user: Caller
  now: Date
  /** The caller's address, and whether a timer asked rather than a person. */
  ip: string
  auto: boolean
  /** Fields that are not declared one by one, for operations that take "the caller's fields". */
  rest: Record<string, string>
}

export interface Declaration<F extends Fields> {
  fields?: F
  right: Right
  /** Values arrive as they are; without this they arrive encoded. */
  plain?: boolean
  /** The operation takes fields of the caller's choice, found in `rest`. */
  takesRest?: boolean
  /** The largest request body in bytes, where the usual limit is too small. */
  bodyLimit?: number
}

export interface Operation {
  name: string
  declaration: Declaration<Fields>
  run: (values: Record<string, unknown>, context: CallContext<User | undefined>) => unknown
}

/**
 * Declares an operation: nothing is reachable without a declaration. The handler's value becomes `result` of the
 * reply envelope, `reply(…)` fills the envelope itself, `bare(…)` leaves it out, and `refuse(…)` says no.
 */
export function operation<F extends Fields = Record<never, never>>(
  name: string,
  declaration: Declaration<F> & { right: 'open' },
  handler: (values: ValuesOf<F>, context: CallContext<User | undefined>) => unknown,
): Operation
export function operation<F extends Fields = Record<never, never>>(
  name: string,
  declaration: Declaration<F> & { right: Exclude<Right, 'open'> },
  handler: (values: ValuesOf<F>, context: CallContext) => unknown,
): Operation
export function operation(
  name: string,
  declaration: Declaration<Fields>,
  handler: (values: never, context: never) => unknown,
): Operation {
  return { name, declaration, run: handler as Operation['run'] }
}

/** A "no" that the caller reads in `msg`; the rest joins it in the envelope. */
export class Refused extends Error {
  constructor(
    message: string,
    readonly rest: Record<string, unknown> = {},
  ) {
    super(message)
  }
}

export function refuse(message: string, rest?: Record<string, unknown>): never {
  throw new Refused(message, rest)
}

export class Reply {
  constructor(readonly body: unknown) {}
}

/** An accepted envelope with more than `result`. */
export function reply(envelope: Record<string, unknown>): Reply {
  return new Reply({ bsuc: true, msg: '', ...envelope })
}

/** A reply without envelope. */
export function bare(body: unknown): Reply {
  return new Reply(body)
}

export const text: Field<string> = (value) => value.trim()

/** A text kept with its surrounding blanks. */
export const rawText: Field<string> = (value) => value

export const required: Field<string> = (value, name) => value.trim() || refuse(`缺少参数 ${name}`)

export const flag: Field<boolean> = (value) => value === '1' || value === 'true'

export const record: Field<Record<string, unknown>> = (value, name) => {
  try {
    const parsed = parseRecord(value || '{}')
    if (typeof parsed === 'object' && parsed !== null) return parsed as Record<string, unknown>
  } catch {
    // Said below.
  }
  return refuse(`参数 ${name} 不是有效的记录`)
}
