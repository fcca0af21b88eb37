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

/** For what nobody has decided on. Some of the work may be done by then, so clients take this for no answer. */
export const undecided = (reason: Words) => new Refused(reason, { undecided: true })

/** Backups and administrators' tools hold a database for as long as they work with it. */
export const dataInUse = () => undecided(say`数据正被其他程序占用，请稍后再试`)

export const fullDisk = '服务器的磁盘空间不足，请联系系统管理员'

/** For a code that names nothing. The kind is what the caller takes it for, such as “列表”. */
export const refuseUnknown = (kind: string, code: string): never =>
  refuse(say`${kind}[${code.slice(0, 100)}]不存在`)
