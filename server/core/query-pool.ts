import { fork, type ChildProcess } from 'node:child_process'
import { readWords, say, type Words } from '../../common/sentence'
import type { Row, Sql, SqlValue } from './database'
import type { User } from './operation'
import { makeRoom } from './pace'
import { dataInUse, Refused, undecided } from './refusal'

export interface QueryLimits {
  mostRows: number
  /** Of all values together, in characters. */
  mostSize: number
  /** Of the values of one row, which the server takes in and writes out in one go. */
  mostRowSize: number
  /** In milliseconds: for the query, and once more for waiting for a slot. */
  mostTime: number
}

export interface Query extends Sql {
  /** Reads this database in place of the server's own. */
  file?: string
  /** Answers with the `name` and `type` of each column in place of the rows. */
  describe?: boolean
  /** Runs it with each of these in place of `values`, and gives the rows of one after those of the other. */
  each?: SqlValue[][]
  /** Whole numbers that are too long for a number come as texts, with all their digits. */
  hasLongNumbers?: boolean
  /** Reads these alone, which are filled one after the other. */
  tables?: FilledTable[]
  /** Hears what the changes of its tables have to tell. */
  hear?: (remarks: Words[]) => void
}

/** Whom a query counts for: a person, or a guest by their address. */
type Asker = Pick<User, 'code' | 'address'>

export interface FilledTable extends Sql {
  /** Written as SQL. */
  name: string
  /** Where its rows come from: another database, or else the tables before it. */
  file?: string
  /** What its rows pass through on their way. */
  change?: {
    /**
     * The address of a module whose default export makes the change from the settings. Its "wash" takes a row and gives
     * one, and what it throws is a refusal. Where it "looksFirst", all rows pass once before, with `true` beside them,
     * and nothing is made of them. Its "told" says something of all rows.
     */
    module: string
    settings: unknown
    /** Whether anybody wants to know what it has to tell. */
    tells?: boolean
    /** Those of the table, written as SQL. */
    columns: string[]
  }
}

/**
 * Runs queries whose cost a caller or a designer decides, on read-only connections that see all that was committed.
 * The runners are processes: a thread can't be stopped inside a query, and some values abort the database library.
 */
export interface QueryPool {
  /** Refuses beyond the limits; a query that the database rejects is a `QueryFault`. */
  read(asker: Asker, query: Query, limits?: Partial<QueryLimits>): Promise<Row[]>
  /** From now on runners are started before they are needed. Without it each starts with its first query. */
  warmUp(): void
  close(): void
}

export class QueryFault extends Error {}

/** Says nothing of the query itself: another time it may well be answered. */
export class NotAnswered extends Refused {}

/** It never began: other queries went on for too long. */
export class NotAsked extends NotAnswered {}

export type RunnerJob = Query & QueryLimits
export type RunnerMessage =
  | { names: string[]; rows: SqlValue[][]; done: boolean }
  | { fault: keyof typeof faults }
  | { rejected: string }
  | { refused: Words }
  | { told: Words[] }

const faults = {
  size: () => new Refused(say`数据量过大，请缩小查询范围`),
  row: () => new Refused(say`查询结果中有一行的内容太长`),
  binary: () => new Refused(say`查询结果不能含有二进制数据`),
  inUse: dataInUse,
}

export const defaultLimits: QueryLimits = {
  mostRows: 1_000_000,
  mostSize: 128_000_000,
  mostRowSize: 32_000_000,
  mostTime: 10_000,
}
const mostRunners = 6
const mostRunnersPerPerson = 2

interface Slot {
  person: string
  begin(): void
  fail(error: Error): void
}

/** `errorStream` tells where a runner's last words go, such as those of the database library when a value aborts it. */
export function createQueryPool(file: string, errorStream: 'inherit' | 'ignore' = 'inherit'): QueryPool {
  const runners = new Set<ChildProcess>()
  /** The last one has worked last. */
  let idle: ChildProcess[] = []
  const waiting = new Set<Slot>()
  const running = new Set<Slot>()
  let isKeptWarm = false
  let isClosed = false

  function startRunner(): ChildProcess {
    const runner = fork(new URL('query-runner.mjs', import.meta.url), [file, String(process.pid)], {
      execArgv: [],
      // Under `node --watch` it would report its modules on our channel.
      env: { ...process.env, NODE_OPTIONS: undefined, WATCH_REPORT_DEPENDENCIES: undefined },
      stdio: ['ignore', 'ignore', errorStream, 'ipc'],
    })
    runners.add(runner)
    runner.on('error', () => stopRunner(runner)).on('exit', () => stopRunner(runner))
    // The timer of a running query keeps the server alive; an idle runner does not.
    runner.unref()
    runner.channel?.unref()
    return runner
  }

  function stopRunner(runner: ChildProcess): void {
    runners.delete(runner)
    idle = idle.filter((other) => other !== runner)
    runner.kill('SIGKILL')
  }

  /** One more than are at work, and than one person can take. */
  function startSpares(): void {
    const wanted = Math.min(Math.max(running.size, mostRunnersPerPerson) + 1, mostRunners)
    while (isKeptWarm && !isClosed && runners.size < wanted) idle.unshift(startRunner())
  }

  /** Half of the runners are kept for people who have none yet, so nobody can take them all. */
  function beginNext(): void {
    for (let held = 0; held < mostRunnersPerPerson; held++) {
      for (const slot of waiting) {
        if (running.size >= (held ? mostRunners / 2 : mostRunners)) break
        if ([...running].filter(({ person }) => person === slot.person).length > held) continue
        waiting.delete(slot)
        running.add(slot)
        slot.begin()
      }
    }
  }

  function waitForSlot(person: string, time: number): Promise<Slot> {
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => slot.fail(new NotAsked('查询太多，请稍后再试')), time)
      const slot: Slot = {
        person,
        begin() {
          clearTimeout(timer)
          resolve(slot)
        },
        fail(error) {
          clearTimeout(timer)
          waiting.delete(slot)
          reject(error)
        },
      }
      waiting.add(slot)
      beginNext()
    })
  }

  async function run(runner: ChildProcess, job: RunnerJob): Promise<Row[]> {
    try {
      return await ask(runner, job)
    } catch (error) {
      // Stopped half way it would still be at work, or go on seeing the database as it was.
      if (!(error instanceof QueryFault)) stopRunner(runner)
      throw isClosed ? stopping() : error
    } finally {
      if (runners.has(runner)) idle.push(runner)
    }
  }

  /** Who has cost a runner keeps their slot until the next is ready: else they would use up the spare ones. */
  async function releaseSlot(slot: Slot, runner: ChildProcess): Promise<void> {
    if (!isClosed && !runners.has(runner)) {
      // One that fails to start is gone again, and the next query tells why.
      await run(startRunner(), { text: 'select 1', values: [], ...defaultLimits }).catch(() => undefined)
    }
    running.delete(slot)
    beginNext()
  }

  return {
    async read({ code, address = '' }, query, limits) {
      const job = { ...query, ...defaultLimits, ...limits }
      await makeRoom()
      const slot = await waitForSlot(code || address, job.mostTime)
      if (isClosed) throw stopping()
      const runner = idle.pop() ?? startRunner()
      startSpares()
      try {
        return await run(runner, job)
      } finally {
        void releaseSlot(slot, runner)
      }
    },
    warmUp() {
      isKeptWarm = true
      startSpares()
    },
    close() {
      isClosed = true
      for (const slot of waiting) slot.fail(stopping())
      for (const runner of runners) stopRunner(runner)
    },
  }
}

const stopping = () => undecided('服务器正在停止，请稍后再试')

function ask(runner: ChildProcess, job: RunnerJob): Promise<Row[]> {
  const found: Row[] = []
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => end(new NotAnswered('查询用时太长，请缩小查询范围')), job.mostTime)
    // Text that is no UTF-8 aborts the database library.
    const lost = () => end(new NotAnswered('查询中断，数据中可能有无法识别的文字'))

    function take(message: RunnerMessage): void {
      if ('fault' in message) return end(faults[message.fault]())
      if ('rejected' in message) return end(new QueryFault(message.rejected))
      if ('refused' in message) return end(new Refused(readWords(message.refused)))
      if ('told' in message) return job.hear?.(message.told.map(readWords))
      for (const values of message.rows) {
        const row: Row = {}
        message.names.forEach((name, at) => (row[name] = values[at] ?? null))
        found.push(row)
      }
      if (message.done) end()
    }

    function end(error?: Error): void {
      clearTimeout(timer)
      runner.off('message', take).off('exit', lost).off('error', end)
      if (error) reject(error)
      else resolve(found)
    }

    runner.on('message', take).on('exit', lost).on('error', end).send(job)
  })
}
