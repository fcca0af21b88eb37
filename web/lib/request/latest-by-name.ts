import { latest, type Latest, type Run } from '@common/latest'

/** What a load asks for. */
export interface Asked {
  /** What the answer depends on: filters and parameters, but not who asks. */
  question?: string | undefined
  /** Which of the rows that answer it are wanted, and in which order. */
  page?: string | undefined
  /** A timer asks, so nobody waits for the answer. */
  isTimed?: boolean
}

export interface NamedRun extends Run {
  /** Nothing newer has started but by timers. */
  isLatest(): boolean
  /** To be called when nothing more comes of it. */
  end(): void
}

export interface LatestByName {
  start(name: string, asked?: Asked): NamedRun
  /** Whether an answer may still come that no timer has asked for. */
  isOpen(name: string): boolean
  /** Tells what failed. Of what a timer loads the user reads one fault, until it has loaded again. */
  tellFault(name: string, isTimed: boolean, tell: () => unknown): void
  /** After a failed load: whether what is here answers another question, and would pass for the answer to this one. */
  dropsOther(name: string): boolean
}

/** A data set that is being loaded, and not by a timer alone. */
export interface UnderWay {
  name: string
  /** Its user has asked for something else than what is here. */
  isAwaited: boolean
}

/** What a host lets others know of its loads, and how it takes their answers. */
export interface LoadRules {
  /** An older answer is shown until a newer one is there, unless its user has asked something else since. */
  takesStale?: boolean
  /** The data sets whose newest answer failed. */
  faults?: Set<string>
  underWay?: Set<UnderWay>
  /** Whether somebody may have asked what no timer marks as its own. On a wall, scripts have such timers. */
  isAttended?(): boolean
}

interface Load extends Asked {
  run: Run
  isOfUser: boolean
}

/** All that is known of the loads of one data set. */
interface Ledger {
  runs: Latest
  asked?: Asked
  /** What the data that are here answer. */
  shown?: Asked | undefined
  /** The loads that no timer has begun and that have not ended. */
  open: Set<Load>
  /** The newest of them, also once it has ended. */
  latest?: Load
  /** The script that began it is still running. */
  isJustAsked?: boolean
  told?: UnderWay
}

const isSame = (one: Asked | undefined, other: Asked) =>
  !!one && one.question === other.question && one.page === other.page

/** Any first answer will do for a load that no user has asked for. */
const isAwaited = ({ open, shown }: Ledger) =>
  [...open].some((load) => !load.run.isStale() && !(shown && (!load.isOfUser || isSame(shown, load))))

/** Drops stale answers to the loads of lists and other data sets. */
export function latestByName({
  takesStale,
  faults = new Set(),
  underWay = new Set(),
  isAttended = () => true,
}: LoadRules = {}): LatestByName {
  const ledgers = new Map<string, Ledger>()

  function ledgerOf(name: string): Ledger {
    const ledger = ledgers.get(name) ?? { runs: latest(true), open: new Set() }
    ledgers.set(name, ledger)
    return ledger
  }

  function tellOthers(name: string, ledger: Ledger): void {
    if (ledger.told) underWay.delete(ledger.told)
    ledger.told = { name, isAwaited: isAwaited(ledger) }
    if (ledger.open.size) underWay.add(ledger.told)
  }

  /** Makes older answers stale. What one script asks for at once is answered one by one; timers take nothing away. */
  function begin(ledger: Ledger, asked: Asked): Load {
    const isOfUser = !asked.isTimed && isAttended()
    const isOther = isOfUser && !ledger.isJustAsked && !isSame(ledger.asked, asked)
    if (!asked.isTimed && (!takesStale || isOther)) ledger.runs.cancel()
    ledger.asked = asked
    const load = { ...asked, run: ledger.runs.start(), isOfUser }
    if (asked.isTimed) return load
    ledger.open.add(load)
    ledger.latest = load
    ledger.isJustAsked = true
    queueMicrotask(() => (ledger.isJustAsked = false))
    return load
  }

  return {
    start(name, asked = {}) {
      const ledger = ledgerOf(name)
      const load = begin(ledger, asked)
      const { latest: newest } = ledger
      tellOthers(name, ledger)
      const isStale = () =>
        load.run.isStale() || (faults.has(name) && ledger.asked?.question !== asked.question)
      return {
        isLatest: () => ledger.latest === newest,
        isStale,
        take() {
          if (isStale() || !load.run.take()) return false
          faults.delete(name)
          ledger.shown = asked
          tellOthers(name, ledger)
          return true
        },
        end() {
          if (ledger.open.delete(load)) tellOthers(name, ledger)
        },
      }
    },

    isOpen: (name) => [...ledgerOf(name).open].some(({ run }) => !run.isStale()),

    tellFault(name, isTimed, tell) {
      if (!isTimed || !faults.has(name)) tell()
      faults.add(name)
    },

    dropsOther(name) {
      const ledger = ledgerOf(name)
      const { shown, asked } = ledger
      if (!shown || shown.question === asked?.question) return false
      ledger.shown = undefined
      return true
    },
  }
}
