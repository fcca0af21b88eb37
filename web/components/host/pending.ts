import { markRaw, nextTick, toRaw, watch } from 'vue'
import { asMarkup } from '@/kit/escape'
import { finishTyping } from '@/kit/keyboard-hold'
import { isUserAsked } from '@/kit/mask'
import { withBusy } from '@/lib/busy'
import { confirm, toast } from '@/lib/messages'
import { nextTask } from '@/lib/next-task'
import { tellFailure } from '@/lib/tell-failure'
import { tellMistyped } from '@/lib/typing'
import type { Host, HostFeature, Row } from './host'
import { withParts } from './parts'
import type { OpenRecord } from './record/open-record'
import { uploadFaults } from './record/uploads'
import { hasLeft, keep, newRun, onBehalfOf, runNow, type Run, type Tie } from './run'
import { lenses, type Called } from './script-view'

/**
 * The ledger of all that is still becoming of a record: scripts that follow an entry, look-ups, pastes, uploads. Whoever
 * needs the record whole asks `settled`, and nothing else.
 */
export interface Pending {
  /**
   * Does such work and gives its answer. It completes the row, or the head where none is named. There is no answer when
   * the work itself asks for the whole record, which waits for whoever waits for the work.
   */
  during<Answer>(work: () => Answer | Promise<Answer>, row?: Row): Promise<Answer | undefined>
  /** The same for work whose answer is needed at once. */
  duringThis<Answer>(work: () => Answer, row?: Row): Answer
  /**
   * The same for the way of a file to the server. Nobody who needs the record whole goes on without it, however slow it
   * is. `send` rejects when the user has to read why it failed, and whoever was waiting then gives up.
   */
  uploading<Answer>(name: string, send: () => Promise<Answer>, row?: Row): Promise<Answer>
  /** For scripts that follow each reading of the record: what an earlier one has still to say is out of date. */
  afterReading<Answer>(work: () => Answer): Answer
  /** For scripts that nobody waits for, and whose functions others use. */
  beside<Answer>(work: () => Answer): Answer
  /** Ends when the record is whole, or when it can't be and the user has read why. A script that asks is not waited for. */
  settled(): Promise<Wholeness>
  /** Ends when no script is at work on the record any more, or with false when one stays longer than anybody waits for it. */
  freed(): Promise<boolean>
  /** For a script that asks for what is already waiting for it: gives the end of that. Nothing for anybody else. */
  joining<Answer>(work: Promise<Answer>): Promise<Answer> | undefined
  /** Ends with some work, or when that takes longer than anybody should be held up by it. */
  patient(work: Promise<unknown>): Promise<unknown>
  /** For long work of many steps: whoever waits for it is patient with each. */
  stepDone(): void
  /** An entry was not taken. A save that was clicked in the same moment doesn't go on; the next one does. */
  stopClicked(): Promise<void>
  /** Takes over what is being typed right now. */
  takeTyped(): void
  /** Whether one of these rows still lacks what an entry brings along. */
  isOpen(rows: readonly Row[]): boolean

  /** Typed values that the server has not answered for. */
  lost: LostEntry[]
  /** How often the user has read that something can't be saved as it stands: a typed value, or a file that failed. */
  rejections: number
}

/**
 * "stuck": something takes too long, and the user won't go on without it. "left": the user has gone on to another record,
 * for which nobody has asked.
 */
type Wholeness = 'whole' | 'rejected' | 'lost' | 'stuck' | 'left'

interface LostEntry {
  target: Row
  field: string
  /** The user has gone on meanwhile: nobody needs the answer any more. */
  isStale(): boolean
  /** The answer came while the user was typing on: what the value before has brought along still stands there. */
  isDropped?: boolean
  /** Asks again, and does all that follows. */
  again(): Promise<unknown>
}

/** Milliseconds before the user is asked: a script that never ends must not hold the record. */
const patience = 10_000
const step = 500
/** A phone sends large photos over slow lines. */
const patienceWithFiles = 60_000
/** A save waits for the timeouts of a script that take no longer. */
const soon = 1000
const maskDelay = 200
/** Milliseconds within which the click that has led out of a field reaches its button, or a list lies over that. */
const clickTime = 300

export interface HasPending {
  pending: Pending
}

export const pending: HostFeature<HasPending> = (host) => ({ pending: createPending(host) })

/** Tells the user that a field of the record has not taken what was typed, and the record that it isn't whole. */
export function refuseTyped(pending: Pending, ...mistyped: Parameters<typeof tellMistyped>): void {
  tellMistyped(...mistyped)
  void pending.stopClicked()
}

/** A grid without a host has a ledger of its own. */
export function createPending(host?: Host): Pending {
  const runs = new Set<Run>()
  /** The names of the files that are on their way. */
  const files = new Map<Run, string>()
  const lensOf = host && lenses(host, later)
  let steps = 0
  /** Asked whenever something has ended. */
  const waiting = new Set<() => void>()

  const isAwaited = (run: Run) =>
    ((run.parts > 0 && !run.isWithUser) || run.requests.size > 0) &&
    !run.asks &&
    !run.isGivenUp &&
    !(run.tie && hasLeft(run.tie))
  const isBusy = () => {
    for (const run of runs) if (isAwaited(run)) return true
    return false
  }
  const fileOnItsWay = () => [...files].find(([run]) => isAwaited(run))?.[1]
  const look = () => {
    for (const check of waiting) check()
  }

  function withLens(run: Run): Run {
    if (lensOf) run.lens = lensOf(run)
    return run
  }
  const around = withLens(newRun())

  function runOn(row?: Row): Run {
    const tie = runNow()?.tie
    const { record, isOfReading }: Partial<Tie> = tie && tie.host === host ? tie : { record: host?.record }
    return withLens(newRun({ host, record, isOfReading }, row))
  }

  /** Sets a timeout for a script, as a part of it. */
  function later(run: Run, work: Called, delay = 0, ...given: unknown[]) {
    const { tie, isTimeout } = run
    if (!tie || isTimeout) return setTimeout(() => onBehalfOf(run, () => work(...given)), delay)
    if (delay <= soon) keep(run, 'requests', new Promise((resolve) => setTimeout(resolve, delay)))
    return setTimeout(() => {
      if (!run.parts) Object.assign(run, { tie, isTimeout: true })
      const answer = begin(run, () => work(...given))
      // Nobody else hears of its failure.
      if (answer instanceof Promise) void answer.then()
    }, delay)
  }

  function begin<Answer>(run: Run, work: () => Answer): Answer {
    run.parts++
    runs.add(run)
    const end = () => void finish(run)
    try {
      const answer = onBehalfOf(run, work)
      Promise.resolve(answer).then(end, end)
      return answer
    } catch (error) {
      end()
      throw error
    }
  }

  async function finish(run: Run): Promise<void> {
    run.parts--
    look()
    // Whoever has waited for its answer goes on first.
    let rest: Promise<unknown>[] = [nextTask()]
    while (rest.length) {
      await Promise.race(rest)
      look()
      rest = [...run.requests, ...run.answers]
    }
    if (run.parts) return
    runs.delete(run)
    run.tie = undefined
    run.isTimeout = false
  }

  /** Lets the work that is running now wait for the record. */
  async function asking<Answer>(wait: () => Promise<Answer>): Promise<Answer> {
    const run = runNow()
    if (!run) return wait()
    run.asks++
    if (isBusy()) run.release?.()
    look()
    return wait().finally(() => run.asks--)
  }

  /** False when the time is up first. While the user is being asked, it doesn't run. */
  function until(isOver: () => boolean, time: number, isHopeless = () => false): Promise<boolean> {
    return new Promise((resolve) => {
      const end = (isInTime: boolean) => {
        clearInterval(timer)
        waiting.delete(check)
        resolve(isInTime)
      }
      const check = () => {
        if (isOver()) end(true)
        else if (isHopeless()) end(false)
      }
      let rest = time
      let known = steps
      const timer = setInterval(() => {
        if (known !== steps) rest = time
        else if (!isUserAsked()) rest -= step
        known = steps
        if (rest <= 0) end(false)
        else check()
      }, step)
      waiting.add(check)
      check()
    })
  }

  /** Files come first: a script may follow each, and has its own time. */
  async function haveArrived(): Promise<boolean> {
    const isThere = () => fileOnItsWay() === undefined
    const arrive = () => until(isThere, patienceWithFiles, () => !navigator.onLine)
    if (isThere() || (await withBusy('正在上传文件，请稍后...', arrive, maskDelay))) return true
    const [text = ''] = uploadFaults([{ file: { name: fileOnItsWay() ?? '' }, fault: '' }])
    toast.warning(asMarkup(text))
    return false
  }

  async function hasQuieted(): Promise<boolean> {
    const quiet = () => until(() => !isBusy() || fileOnItsWay() !== undefined, patience)
    if (!isBusy() || (await withBusy('数据处理中', quiet, maskDelay))) return true
    if (!(await confirm('还有操作没有完成，数据可能不完整。仍要继续吗', '继续'))) return false
    for (const run of runs) run.isGivenUp ||= isAwaited(run) && !files.has(run)
    return true
  }

  const grids = () => (host ? withParts(host).flatMap(({ tbrefs }) => Object.values(tbrefs)) : [])

  async function settle(): Promise<Wholeness> {
    const tie = { host, record: host?.record }
    const { rejections } = ledger
    let repeated: LostEntry[] = []
    ledger.takeTyped()
    await nextTick()
    // The page may just read it again.
    const { coming } = host ?? {}
    if (coming && coming.key === host?.data.keyid)
      await withBusy('数据处理中', () => ledger.patient(coming.shown), maskDelay)
    do {
      if (!(await haveArrived()) || !(await hasQuieted())) return 'stuck'
      const lost = ledger.lost.filter((entry) => !entry.isStale() && !repeated.includes(entry))
      if (lost.length && repeated.length) return 'lost'
      repeated = [...repeated, ...lost]
      // Whoever else needs the record whole waits for them, too.
      await Promise.all(lost.map((entry) => ledger.during(() => entry.again(), entry.target)))
      await host?.whenReady()
      // A slow answer leaves the user time to type on.
      ledger.takeTyped()
      await nextTick()
    } while (isBusy())
    if (host?.isgivenup || hasLeft(tie)) return 'left'
    if (ledger.rejections !== rejections) return 'rejected'
    return ledger.lost.every((entry) => entry.isStale() || repeated.includes(entry)) ? 'whole' : 'lost'
  }

  const ledger: Pending = markRaw({
    lost: [],
    rejections: 0,

    during(work, row) {
      const run = runOn(row)
      const released = new Promise<undefined>((resolve) => (run.release = () => resolve(undefined)))
      const answer = (async () => begin(run, work))()
      // Whoever would have heard of a failure has gone on.
      void released.then(() => answer.catch(tellFailure))
      return Promise.race([answer, released])
    },
    duringThis: (work, row) => begin(runOn(row), work),
    async uploading(name, send, row) {
      const run = runOn(row)
      const { tie } = run
      files.set(run, name)
      try {
        return await begin(run, send)
      } catch (error) {
        if (!(tie && hasLeft(tie))) ledger.rejections++
        throw error
      } finally {
        files.delete(run)
      }
    },
    afterReading: (work) => onBehalfOf(newRun({ host, record: host?.record, isOfReading: true }), work),
    beside: (work) => onBehalfOf(around, work),
    settled: () => asking(settle),
    freed: () => until(() => ![...runs].some(({ tie }) => tie && !hasLeft(tie)), patience),
    joining(work) {
      const run = runNow()
      return run && waiting.size && runs.has(run) && isAwaited(run) ? asking(() => work) : undefined
    },
    patient(work) {
      let isOver = false
      const end = () => {
        isOver = true
        look()
      }
      work.then(end, end)
      return until(() => isOver, patience)
    },
    stepDone: () => void steps++,
    stopClicked: () =>
      ledger.during(async () => {
        await new Promise((later) => setTimeout(later, clickTime))
        ledger.rejections++
      }),
    takeTyped() {
      for (const grid of grids()) grid?.commitCell()
      if (host) finishTyping(document.getElementById('div_' + host.mainid))
    },
    isOpen(rows) {
      const wanted = new Set(rows.map(toRaw))
      const open = [
        ...[...runs].filter(isAwaited).map(({ row }) => row),
        ...ledger.lost.filter((entry) => !entry.isStale()).map(({ target }) => target),
      ]
      return open.some((row) => row && wanted.has(toRaw(row)))
    },
  })

  /** Who is still at work on the record that leaves goes on with that one, but for those who have asked for the next. */
  function follow(record: OpenRecord | undefined, before: OpenRecord | undefined): void {
    ledger.lost = []
    for (const run of runs) {
      const { tie } = run
      if (!tie || !hasLeft(tie) || tie.record?.identity !== before?.identity) continue
      if (!tie.goesAlong && run !== runNow()) continue
      tie.record = record
      // The record that was asked for is still to come.
      if (record?.identity !== before?.identity) tie.goesAlong = undefined
    }
  }
  watch(() => host?.record, follow, { flush: 'sync' })
  return ledger
}
