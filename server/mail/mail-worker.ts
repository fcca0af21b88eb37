/** The process that `mail-process.ts` starts: gets one task after the other and answers each. */
import { endWithServer } from '../core/end-with-server.mjs'
import { Refused } from '../core/refusal'
import { composeMail } from './composer'
import { deliver, testSending } from './delivery'
import { fetchMails, lookAt, openMailbox } from './fetching'
import type { Answer, Task } from './mail-process'
import { parseMail, type Reading } from './parse'
import { storableMail } from './storable'

const works = {
  /** Nothing for a mail that can't be read. */
  read: (reading: Reading) => parseMail(reading).then(storableMail, () => undefined),
  compose: composeMail,
  deliver,
  testSending,
  openMailbox,
  lookAt,
  fetchMails,
}

export type Works = typeof works

endWithServer()
process.on('disconnect', () => process.exit())
// They reach all processes of a server that is stopped, which still waits for what is under way.
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => undefined)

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
      answer(task, error instanceof Refused ? { refused: error.reason } : { failed: error })
    },
  )
})
// What fails beside a library's own way of telling so.
process.on('uncaughtException', () => {
  answer(current, {})
})
