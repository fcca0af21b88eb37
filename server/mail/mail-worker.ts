/** The process that `mail-process.ts` starts: gets one task after the other and answers each. */
import { Refused } from '../core/refusal'
import { composeMail } from './composer'
import type { Answer, Task } from './mail-process'
import { parseMail, type Reading } from './parse'

const works = {
  /** Nothing for a mail that can't be read. */
  read: (reading: Reading) => parseMail(reading).catch(() => undefined),
  compose: composeMail,
}

export type Works = typeof works

let current: Task | undefined

/** Once for each task: a second answer would pass for that of the next. */
function answer(task: Task | undefined, message: Answer): void {
  if (!task || task !== current) return
  current = undefined
  process.send?.(message)
}

process.on('message', (task: Task) => {
  current = task
  const run = works[task.work] as (input: unknown) => Promise<unknown>
  run(task.input).then(
    (value) => {
      answer(task, { done: { value } })
    },
    (error: Error) => {
      answer(task, error instanceof Refused ? { refused: error.message } : { failed: error })
    },
  )
})
// What fails beside a library's own way of telling so.
process.on('uncaughtException', () => {
  answer(current, {})
})
