import { Fault } from '../../common/fault'
import { say, type Words } from '../../common/sentence'

/** A "no" that the caller reads in `msg`; the rest joins it in the envelope. */
export class Refused extends Fault {
  constructor(
    reason: Words,
    readonly rest: Record<string, unknown> = {},
  ) {
    super(reason)
  }
}

export function refuse(reason: Words, rest?: Record<string, unknown>): never {
  throw new Refused(reason, rest)
}

/**
 * Backups and administrators' tools hold a database for as long as they work with it. Some of the work may be done by then,
 * so clients take this for no answer.
 */
export const dataInUse = () => new Refused(say`数据正被其他程序占用，请稍后再试`, { undecided: true })

/** For a code that names nothing. The kind is what the caller takes it for, such as “列表”. */
export const refuseUnknown = (kind: string, code: string): never =>
  refuse(say`${kind}[${code.slice(0, 100)}]不存在`)
