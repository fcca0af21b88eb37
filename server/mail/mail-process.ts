/**
 * Some mails of strangers keep a parser busy for many seconds, and so do some texts while they become a mail. So mails
 * are read and composed by processes of their own, which are ended when one takes too much time or memory.
 */
import { fork, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { fileURLToPath } from 'node:url'
import { refuse } from '../core/refusal'
import type { Works } from './mail-worker'

type Input<Work extends keyof Works> = Parameters<Works[Work]>[0]
type Result<Work extends keyof Works> = Awaited<ReturnType<Works[Work]>>

/** What a process is asked to do. */
export interface Task<Work extends keyof Works = keyof Works> {
  work: Work
  input: Input<Work>
}

/** Without any of these, the work was more than the process could do. */
export interface Answer<Value = unknown> {
  done?: { value: Value }
  refused?: string
  /** What went wrong in the script itself. */
  failed?: Error
}

const script = fileURLToPath(new URL('mail-worker.ts', import.meta.url))
const project = fileURLToPath(new URL('../..', import.meta.url))

/** For all people together. Writing attachments takes as long as reading mails, so several are worth it. */
const mostProcesses = 4
/** Somebody whose mails take long leaves a process to the others. */
const mostForOne = 3
const longestWork = 30_000
/** How long a process waits for the next mail. */
const longestPause = 30_000

const idle: { child: ChildProcess; end: NodeJS.Timeout }[] = []
const waiting: (() => void)[] = []
/** For whom each busy process works. */
const busyFor: string[] = []

const mayStart = (person: string) =>
  busyFor.length < mostProcesses && busyFor.filter((each) => each === person).length < mostForOne

/** Gives nothing when the work takes too much time or memory, or breaks the process. */
export async function workInProcess<Work extends keyof Works>(
  work: Work,
  input: Input<Work>,
  person: string,
): Promise<{ value: Result<Work> } | undefined> {
  while (!mayStart(person)) {
    await new Promise<void>((done) => {
      // Hundreds of fetched mails may wait to be read. Who sends one looks on.
      if (work === 'compose') waiting.unshift(done)
      else waiting.push(done)
    })
  }
  busyFor.push(person)
  const child = takeIdle() ?? start()
  try {
    const { done, refused, failed } = await ask<Result<Work>>(child, { work, input })
    if (refused) refuse(refused)
    if (failed) throw failed
    return done
  } finally {
    busyFor.splice(busyFor.indexOf(person), 1)
    if (isAlive(child)) keepIdle(child)
    for (const tryAgain of waiting.splice(0)) tryAgain()
  }
}

function start(): ChildProcess {
  const child = fork(script, {
    cwd: project,
    execArgv: ['--import', 'tsx', '--max-old-space-size=1024'],
    serialization: 'advanced',
    stdio: 'ignore',
  })
  // Whoever is being answered hears of it too.
  child.on('error', () => undefined)
  // The server may end while a process waits, which then ends too.
  child.unref()
  child.channel?.unref()
  return child
}

/** Whoever asks one that has ended would wait for ever. */
const isAlive = ({ connected, exitCode, signalCode }: ChildProcess) =>
  connected && exitCode === null && signalCode === null

function takeIdle(): ChildProcess | undefined {
  for (let found = idle.pop(); found; found = idle.pop()) {
    clearTimeout(found.end)
    if (isAlive(found.child)) return found.child
  }
  return undefined
}

function keepIdle(child: ChildProcess): void {
  const end = setTimeout(() => {
    idle.splice(
      idle.findIndex((each) => each.child === child),
      1,
    )
    child.kill()
  }, longestPause)
  idle.push({ child, end: end.unref() })
}

async function ask<Value>(child: ChildProcess, task: Task): Promise<Answer<Value>> {
  const timer = setTimeout(() => child.kill('SIGKILL'), longestWork)
  const listening = new AbortController()
  try {
    child.send(task)
    const answered = once(child, 'message', listening).then(([answer]) => answer as Answer<Value>)
    const ended = once(child, 'exit', listening).then(([code]) => code as number | null)
    const answer = await Promise.race([answered, ended])
    if (typeof answer === 'object' && answer) return answer
    // Node ends with 1 when the script itself can't run; running out of time or memory ends it in other ways.
    if (answer === 1) throw new Error(`${script} failed`)
    return {}
  } finally {
    clearTimeout(timer)
    listening.abort()
  }
}
