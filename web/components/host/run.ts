import { nextTask } from '@/lib/next-task'
import { onRequest } from '@/lib/request/tracking'
import { seeThrough, type Lens } from '@/lib/scripts/compile'
import type { Row } from './host'

/** A record on the page, for as long as it is there. */
export interface ShownRecord {
  /** What it was when another one took its place. */
  left?: Row
}

/** Ties work to the record that it is about. */
export interface Tie {
  record: ShownRecord
  /** The work has asked for another record, and goes on with that one. */
  goesAlong?: boolean
}

/** A piece of work on the record. */
export interface Run {
  row?: Row | undefined
  /**
   * A script belongs to the record that was on the page when it began until it has ended, and so do late answers and
   * timeouts that it has asked for by then. What else it leaves behind, such as a scanner's function or an interval, has
   * no tie: it is for whichever record is on the page.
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
  /** Whatever else it may get an answer from. Nobody waits for these. */
  answers: Set<Promise<unknown>>
  /** How often it is waiting for the whole record itself. */
  asks: number
  /** The user didn't want to wait for it. */
  isGivenUp?: boolean
  lens?: Lens
  /** Lets those go on who wait for it. */
  release?(): void
}

/** The work that the running code belongs to. */
let current: Run | undefined

export const runNow = (): Run | undefined => current

onRequest((answer) => {
  if (current) keep(current.requests, answer)
})

/** Holds an answer until its callbacks have run. */
export function keep(answers: Set<Promise<unknown>>, answer: Promise<unknown>): void {
  const used: Promise<unknown> = answer.then(nextTask, nextTask).then(() => answers.delete(used))
  answers.add(used)
}

/** Does a part of some work, which then has its requests. */
export function onBehalfOf<Answer>(run: Run, work: () => Answer): Answer {
  const before = current
  current = run
  try {
    return run.lens ? seeThrough(run.lens, work) : work()
  } finally {
    current = before
  }
}
