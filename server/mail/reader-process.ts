/**
 * Mails come from strangers, and some keep a parser busy for many seconds. So they are read by processes of their own,
 * which are ended when a mail takes too much time or memory.
 */
import { fork, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { fileURLToPath } from 'node:url'
import type { ParsedMail } from './parse'

export interface Question {
  source: Buffer
  /** Where attachments go. */
  folder: string
}

/** What a process says about a mail: nothing when that can't be read. */
export interface Answer {
  mail?: ParsedMail
}

const script = fileURLToPath(new URL('read-mails.ts', import.meta.url))
const project = fileURLToPath(new URL('../..', import.meta.url))

/** For all people together. Writing attachments takes as long as reading mails, so several are worth it. */
const mostProcesses = 4
/** Somebody who gets mails that take long to read leaves a process to the others. */
const mostForOne = 3
const longestReading = 30_000
/** How long a process waits for the next mail. */
const longestPause = 30_000

const idle: { child: ChildProcess; end: NodeJS.Timeout }[] = []
const waiting: (() => void)[] = []
/** For whom each busy process reads. */
const readers: string[] = []

const mayStart = (person: string) =>
  readers.length < mostProcesses && readers.filter((each) => each === person).length < mostForOne

/** Gives nothing for a mail that can't be read. */
export async function readInProcess(question: Question, person: string): Promise<ParsedMail | undefined> {
  while (!mayStart(person)) await new Promise<void>((done) => waiting.push(done))
  readers.push(person)
  const child = takeIdle() ?? start()
  try {
    return await ask(child, question)
  } finally {
    readers.splice(readers.indexOf(person), 1)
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

async function ask(child: ChildProcess, question: Question): Promise<ParsedMail | undefined> {
  const timer = setTimeout(() => child.kill('SIGKILL'), longestReading)
  const listening = new AbortController()
  try {
    child.send(question)
    const answered = once(child, 'message', listening).then(([answer]) => answer as Answer)
    const ended = once(child, 'exit', listening).then(([code]) => code as number | null)
    const answer = await Promise.race([answered, ended])
    if (typeof answer === 'object' && answer) return answer.mail
    // Node ends with 1 when the script itself can't run; running out of time or memory ends it in other ways.
    if (answer === 1) throw new Error(`${script} failed`)
    return undefined
  } finally {
    clearTimeout(timer)
    listening.abort()
  }
}
