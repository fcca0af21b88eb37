/**
 * Some mails of strangers keep a parser busy for many seconds, and so do some texts while they become a mail, and some
 * answers of mail servers. So processes of their own do all this, which are ended when one takes too much time or memory.
 */
import { fork, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { fileURLToPath } from 'node:url'
import { readWords, type Words } from '../../common/sentence'
import { refuse } from '../core/refusal'
import { createTurns } from '../core/turns'
import type { Works } from './mail-worker'

type Input<Work extends keyof Works> = Parameters<Works[Work]>[0]
type Result<Work extends keyof Works> = Awaited<ReturnType<Works[Work]>>
type Done<Work extends keyof Works> = { value: Result<Work> } | undefined

/** What a process is asked to do. */
export interface Task<Work extends keyof Works = keyof Works> {
  work: Work
  input: Input<Work>
}

/** Without any of these, the work was more than the process could do. */
export interface Answer<Value = unknown> {
  done?: { value: Value }
  refused?: Words
  /** What went wrong in the script itself. */
  failed?: Error
}

const script = fileURLToPath(new URL('mail-worker.ts', import.meta.url))
const project = fileURLToPath(new URL('../..', import.meta.url))

/**
 * How many processes there are, for all people together and for one. Each kind of work waits for its own alone: nobody
 * who sends a mail waits for what strangers make slow.
 */
const turns = {
  /** Somebody whose mails take long leaves a process to the others. */
  read: createTurns({ atOnce: 4, forOne: 3 }),
  compose: createTurns({ atOnce: 4, forOne: 2 }),
  fetching: createTurns({ atOnce: 8, forOne: 2 }),
  sending: createTurns({ atOnce: 8, forOne: 2 }),
}

/** In seconds. */
const longestWork = 30
/** How long a process waits for the next mail, in seconds. */
const longestPause = 30

const idle: { child: ChildProcess; end: NodeJS.Timeout }[] = []

/** Gives nothing when the work takes too much time or memory, or breaks the process. */
export async function workInProcess<Work extends 'read' | 'compose'>(
  work: Work,
  input: Input<Work>,
  person: string,
): Promise<Done<Work>> {
  const leave = await turns[work].begin(person)
  const child = takeIdle() ?? start(1024)
  try {
    return await ask(child, work, input, endAfter(child, longestWork))
  } finally {
    if (isAlive(child)) keepIdle(child)
    leave()
  }
}

/**
 * Starts a process that talks to a server elsewhere, and gives what asks it for one work after the other. It ends when
 * the signal comes, and does nothing else: the server may go on talking to it.
 */
export async function startTalk(kind: 'fetching' | 'sending', person: string, closing: AbortSignal) {
  const leave = await turns[kind].begin(person)
  if (closing.aborted) leave()
  closing.throwIfAborted()
  // A mail that is sent has just been composed by a process that is still there.
  const child = (kind === 'sending' && takeIdle()) || start(512)
  closing.addEventListener('abort', () => {
    child.kill('SIGKILL')
    leave()
  })
  return async <Work extends keyof Works>(
    work: Work,
    input: Input<Work>,
    seconds: number,
  ): Promise<Done<Work>> => {
    // The server may end meanwhile.
    const limit = endAfter(child, seconds).unref()
    const done = isAlive(child) ? await ask(child, work, input, limit) : undefined
    closing.throwIfAborted()
    return done
  }
}

function start(megabytes: number): ChildProcess {
  const child = fork(script, {
    cwd: project,
    execArgv: ['--import', 'tsx', `--max-old-space-size=${megabytes}`],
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
    child.kill('SIGKILL')
  }, longestPause * 1000)
  idle.push({ child, end: end.unref() })
}

const endAfter = (child: ChildProcess, seconds: number) =>
  setTimeout(() => child.kill('SIGKILL'), seconds * 1000)

async function ask<Work extends keyof Works>(
  child: ChildProcess,
  work: Work,
  input: Input<Work>,
  limit: NodeJS.Timeout,
): Promise<Done<Work>> {
  const listening = new AbortController()
  try {
    child.send({ work, input } satisfies Task<Work>)
    const answered = once(child, 'message', listening).then(([answer]) => answer as Answer<Result<Work>>)
    const ended = once(child, 'exit', listening).then(
      ([code, signal]) => (signal ?? code) as NodeJS.Signals | number,
    )
    const answer = await Promise.race([answered, ended])
    // Node ends with 1 when the script itself can't run, and by a signal for all when the server is stopped just then.
    // Running out of time or memory ends it in other ways.
    if ([1, 'SIGINT', 'SIGTERM'].includes(answer as number)) throw new Error(`${script} failed`)
    if (typeof answer !== 'object' || !answer) return undefined
    if (answer.refused) refuse(readWords(answer.refused))
    if (answer.failed) throw answer.failed
    return answer.done
  } finally {
    clearTimeout(limit)
    listening.abort()
  }
}
