/**
 * A small upload can unpack to gigabytes or keep a parser busy for minutes. So workbooks and documents are read by a
 * process of their own, which is ended when it takes too much time or memory.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { resolve } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { fileURLToPath } from 'node:url'
import { readWords } from '../../common/sentence'
import { refuse, Refused } from '../core/refusal'
import { createTurns } from '../core/turns'
import { fromJsonLines, toJsonLines } from './json-lines'

type Message<Value> = { value: Value } | { refused: unknown } | { done: true }

export const tooComplex = '文件内容过多或过于复杂，无法读取'

const nodeOptions = ['--import', 'tsx', '--max-old-space-size=1024']
const project = fileURLToPath(new URL('../..', import.meta.url))

interface Reading {
  /** A module that calls `answerReading`. */
  script: URL
  paths: string[]
  /** Whose files they are: a person's readings run one after the other. */
  person: string
  seconds: number
}

const turns = createTurns({ atOnce: 6, forOne: 1 })

/** Runs the script over the files and hands on each value that it finds. */
export const readInProcess = <Value>(reading: Reading, take: (value: Value) => void): Promise<void> =>
  turns.during(reading.person, () => run(reading, take))

async function run<Value>({ script, paths, seconds }: Reading, take: (value: Value) => void): Promise<void> {
  const child = spawn(
    process.execPath,
    [...nodeOptions, fileURLToPath(script), ...paths.map((path) => resolve(path))],
    {
      cwd: project,
      stdio: ['ignore', 'pipe', 'ignore'],
      timeout: seconds * 1000,
      killSignal: 'SIGKILL',
    },
  )
  await once(child, 'spawn')
  const ended = once(child, 'exit')
  try {
    for await (const message of fromJsonLines<Message<Value>>(child.stdout)) {
      if ('done' in message) return
      if ('refused' in message) refuse(readWords(message.refused))
      take(message.value)
    }
    const [code] = (await ended) as [number | null]
    // Node ends with 1 after an exception; running out of time or memory ends it in other ways.
    if (code === 1) throw new Error(`${script.pathname} failed`)
    refuse(tooComplex)
  } finally {
    child.kill('SIGKILL')
  }
}

/** The script's side. */
export async function answerReading<Value>(
  read: (paths: string[]) => Iterable<Value> | AsyncIterable<Value>,
): Promise<void> {
  async function* messages(): AsyncGenerator<Message<Value>> {
    try {
      for await (const value of read(process.argv.slice(2))) yield { value }
      yield { done: true }
    } catch (error) {
      if (!(error instanceof Refused)) throw error
      yield { refused: error.reason }
    }
  }
  await pipeline(toJsonLines(messages()), process.stdout)
}
