import { nextTask } from '@/lib/next-task'
import { onRequest } from '@/lib/request/tracking'
import { seeThrough, type Lens } from '@/lib/scripts/compile'
import type { Host, Row } from './host'
import type { OpenRecord } from './record/open-record'

/** Ties work to the record that it is about. */
export interface Tie {
  host: Host | undefined
  record: OpenRecord | undefined
  /** It follows from how the record was read, and begins anew when that is read again. */
  isOfReading?: boolean | undefined
  /** The work is asking for another record, and goes on with that one. */
  goesAlong?: object | undefined
}

/** An entry that work follows from. */
export interface Cause {
  moment: number
  /** A part of the work begins that nobody has waited for. Gives what is called when it has run. */
  begin?(): () => void
}

/** A piece of work on the record. */
export interface Run {
  row?: Row | undefined
  cause: Cause | undefined
  /**
   * A script belongs to the record that was on the page when it began until it has ended, and so do late answers and
   * timeouts that it has asked for by then. What else it leaves behind, such as a scanner's function, an interval or a
   * clock, has no tie: it is for whichever record is on the page.
   */
  tie?: Tie | undefined
  /** How many parts of it are at work: the script, and the timeouts that it has set. */
  parts: number
  /** Its last part was a timeout. One that sets another is a clock, and goes on without a tie. */
  isTimeout?: boolean
  /** It has opened a dialog, and may wait for its end: then only its requests count. */
  isWithUser?: boolean
  /** Also questions to the user. Until their callbacks have run. */
  requests: Set<Promise<unknown>>
  /** One of them was no load: it may have stored something, or asked the user. */
  hasSent?: boolean
  /** Its user keeps what it would have taken away by a load. */
  isToldToStay?: boolean
  /** Whatever else it may get an answer from. Nobody waits for these. */
  answers: Set<Promise<unknown>>
  /** How often it is waiting for the whole record itself. */
  asks: number
  /** The user didn't want to wait for it, or it is a clock. */
  isGivenUp?: boolean
  /** The address that it has fetched last, and how often in a row. */
  repeated?: { address: string; since: number; rounds: number } | undefined
  /** It has written into the record since then. */
  hasWritten?: boolean
  /** The last save that it has asked for, which gives no key when it was refused. */
  save?: Promise<string | undefined> | undefined
  lens?: Lens
  /** Lets those go on who wait for it. */
  release?(): void
}

/** Another record has taken its place on the page. */
export const hasLeft = ({ host, record, isOfReading }: Tie): boolean =>
  isOfReading ? host?.record !== record : host?.record.identity !== record?.identity

export const newRun = (tie?: Tie, row?: Row): Run => ({
  row,
  cause: causeNow(),
  tie,
  parts: 0,
  requests: new Set(),
  answers: new Set(),
  asks: 0,
})

let cause: Cause | undefined

/** What the running code follows from. */
export const causeNow = (): Cause | undefined => cause ?? current?.cause

export function causedBy<Answer>(given: Cause, work: () => Answer): Answer {
  const before = cause
  cause = given
  try {
    return work()
  } finally {
    cause = before
  }
}

/** The work that the running code belongs to. */
let current: Run | undefined

export const runNow = (): Run | undefined => current

/** The last that this task has worked for: code that awaits an answer goes on in the task that brings it. */
let latest: Run | undefined

export const latestRun = (): Run | undefined => latest

export function goOnFor(run: Run): void {
  if (!latest) setTimeout(() => (latest = undefined))
  latest = run
}

onRequest((answer, isLoad) => {
  if (!current) return
  current.hasSent ||= !isLoad
  keep(current, 'requests', answer)
})

/** Ends the part that some work is going on with. */
let endPart: (() => void) | undefined

/** Holds an answer until its callbacks have run. */
export function keep(run: Run, kind: 'requests' | 'answers', answer: Promise<unknown>): void {
  const goOn = () => {
    goOnFor(run)
    endPart?.()
    const end = (endPart = run.cause?.begin?.())
    return nextTask().then(() => {
      if (endPart !== end) return
      endPart = undefined
      end?.()
    })
  }
  const used: Promise<unknown> = answer.then(goOn, goOn).then(() => run[kind].delete(used))
  run[kind].add(used)
}

/** Does a part of some work, which then has its requests. */
export function onBehalfOf<Answer>(run: Run, work: () => Answer): Answer {
  const before = current
  current = run
  try {
    return run.lens ? seeThrough(run.lens, work) : work()
  } finally {
    current = before
    if (!before) goOnFor(run)
  }
}
