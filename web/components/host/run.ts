import { nextTask } from '@/lib/next-task'
import { onRequest } from '@/lib/request/tracking'
import { seeThrough, type Lens } from '@/lib/scripts/compile'
import type { Row } from './host'

/** A piece of work on the record. */
export interface Run {
  row?: Row | undefined
  /** It does more than wait for its requests. */
  isWorking: boolean
  /** It has opened a dialog, and may wait for its end: then only its requests count. */
  isWithUser?: boolean
  /** Until their callbacks have run. */
  requests: Set<Promise<unknown>>
  /** How often it is waiting for the whole record itself. */
  asks: number
  /** The user didn't want to wait for it. */
  isGivenUp?: boolean
  /** It has asked for another record, and goes on with that one. */
  goesAlong?: boolean
  /** What it works on when the page shows another record. */
  left?: Row | undefined
  lens?: Lens
  /** Some script has seen its host through the lens. */
  hasScript?: boolean
  /** Lets those go on who wait for it. */
  release?(): void
}

/** The work that the running code belongs to. */
let current: Run | undefined

export const runNow = (): Run | undefined => current

onRequest((answer) => {
  if (!current) return
  const { requests } = current
  const answered: Promise<unknown> = answer.then(nextTask, nextTask).then(() => requests.delete(answered))
  requests.add(answered)
})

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
