import { toRaw } from 'vue'
import type { Lens } from '@/lib/scripts/compile'
import type { Host, Row } from './host'
import { isRegistry, isSeenFromPart } from './parts'
import type { OpenRecord } from './record/open-record'
import { isOfRecord, recordNames } from './record-names'
import { goOnFor, hasLeft, keep, latestRun, onBehalfOf, runNow, type Run, type Tie } from './run'
import { fetchFor } from './script-fetch'

/** What brings another record to the page. A script that asks for it goes on with that one. */
const replacing = new Set<PropertyKey>([
  'saveVoucher',
  'saveVoucher1',
  'submit',
  'addVoucher',
  'copyVoucher',
  'editVoucher',
  'giveUp',
  'deleteVoucher',
  'toVoucher',
  'loadVoucherData',
  'loadTempData',
  'loadTempData1',
  'commitVoucher',
  'verifyVoucher',
])

/** What else writes into the record on the page, or opens and closes the buttons for it. */
const writing = new Set<PropertyKey>([
  'addRow',
  'copyRow',
  'delRow',
  'setPaseData',
  'setReferFieldValues',
  'setButtonDisabled',
  'setButtonStatus',
])

/** What shows or fills a grid, whose name comes first. */
const showing = new Set<PropertyKey>(['setBodyVisible', 'setBodyReadonly', 'loadListData'])

/** A script may wait for what the user does there. */
const opening = new Set<PropertyKey>(['showDialog', 'openDrawer'])

export type Called = (...values: unknown[]) => unknown
type Given = [work: Called, delay?: number, ...given: unknown[]]
type Later = (run: Run, ...given: Given) => unknown

interface View {
  original(): object
  /** Whom it works for. */
  acting(): Run
}

/** The system's own code never works with a view. */
const views = new WeakMap<object, View>()

/** Functions that scripts have made, and objects that hold such functions or parts of the page. */
const madeByScripts = new WeakSet<object>()

const isThing = (value: unknown): value is object =>
  typeof value === 'function' || (typeof value === 'object' && value !== null)

function isFresh(value: object): boolean {
  if (toRaw(value) !== value) return false
  return Array.isArray(value) || Object.getPrototypeOf(value) === Object.prototype
}

/** Nothing else may be shown in place of a constant. */
function isFixed(owner: object, key: string): boolean {
  const own = Reflect.getOwnPropertyDescriptor(owner, key)
  return own !== undefined && !own.configurable && !own.writable
}

const originalOf = (value: unknown): unknown =>
  isThing(value) ? (views.get(value)?.original() ?? value) : value

/** What a script stores or hands over, without views, also where it lies inside new objects. */
function handedOver(value: unknown, depth = 2): unknown {
  if (!isThing(value)) return value
  if (views.has(value)) return originalOf(value)
  if (typeof value === 'function') madeByScripts.add(value)
  else if (depth && isFresh(value)) {
    for (const key of Object.keys(value)) {
      // What a getter gives is nobody's yet.
      const inner: unknown = Object.getOwnPropertyDescriptor(value, key)?.value
      if (!isThing(inner)) continue
      const original = handedOver(inner, Array.isArray(value) ? 0 : depth - 1)
      if (original !== inner) Reflect.set(value, key, original)
      if (original !== inner || typeof inner === 'function') madeByScripts.add(value)
    }
  }
  return value
}

/**
 * How scripts see their host, and the grids and items in it. What a script calls there is done on its behalf, however
 * late. When the page shows another record by then, the script still has its own and leaves that one alone.
 */
export function lenses(host: Host, later: Later): (run: Run) => Lens {
  /** The last that has used what scripts have made, and may wait for it. */
  let user: Run | undefined

  /** One whose record has left may never end: its dialog was closed without an answer. */
  const isWaiting = ({ parts, tie }: Run) => parts > 0 && tie && !hasLeft(tie)

  /** What a script has left behind works for those who use it. */
  const actingFor = (run: Run): Run =>
    runNow() ?? (run.tie ? run : (latestRun() ?? (user && isWaiting(user) ? user : run)))

  /** What a dialog calls back completes the record of its opener. */
  function followCallbacks(options: unknown): void {
    const given = isThing(options) ? (options as { formpara?: unknown }).formpara : undefined
    if (!isThing(given) || !isFresh(given)) return
    for (const [name, callback] of Object.entries(given) as [string, unknown][]) {
      if (typeof callback !== 'function' || views.has(callback)) continue
      Reflect.set(given, name, function (this: unknown, ...values: unknown[]) {
        return host.pending.duringThis(() => Reflect.apply(callback, this, values) as unknown)
      })
    }
  }

  const tieOf = ({ tie }: Run) => (tie?.host === host ? tie : undefined)

  const isHost = (value: unknown) => toRaw(value) === toRaw(host)
  function belongs(value: object): boolean {
    const { form, parent } = toRaw(value) as { form?: unknown; parent?: unknown }
    return isHost(value) || isHost(form) || isHost(parent) || isRegistry(value)
  }

  const shown = recordOnPage(host)

  /** What the load script of the record on the page has written beside its own fields, and what it has shown. */
  let told: { record?: OpenRecord; names: Set<PropertyKey> } = { names: new Set() }

  /** What scripts of earlier records have still to say there gives way. */
  function isOutdated(name: PropertyKey, tie: Tie | undefined): boolean {
    const { record } = host
    if (told.record !== record) told = { record, names: new Set() }
    if (tie && hasLeft(tie)) return told.names.has(name)
    if (tie?.isOfReading) told.names.add(name)
    return false
  }

  /** Ends when a record that was asked for has come, or is none any more: some load it without being waited for. */
  async function untilCome(answer: unknown): Promise<void> {
    const end = () => undefined
    await Promise.resolve(answer).then(end, end)
    await host.coming?.shown.then(end, end)
  }

  function lensFor(run: Run): Lens {
    const acting = () => actingFor(run)
    const known = new WeakMap<object, object>()
    const calls = new WeakMap<Called, Called>()
    const own = new Map<unknown, unknown>([
      [
        setTimeout,
        (...given: Given) =>
          typeof given[0] === 'function' ? later(acting(), ...given) : setTimeout(...given),
      ],
      [fetch, (...given: Parameters<typeof fetch>) => fetchFor(acting(), ...given)],
    ])

    function see<Shown>(value: Shown): Shown {
      if (typeof value === 'function') return (own.get(value) ?? value) as Shown
      if (typeof value !== 'object' || value === null || views.has(value)) return value
      const raw = toRaw<object>(value)
      if (raw === toRaw(host.data) || raw === shown) return record as Shown
      if (!belongs(value) && !madeByScripts.has(raw) && raw !== toRaw(host.userdata)) return value
      const original = isSeenFromPart(value) ? value : raw
      const view = known.get(original) ?? viewOf(value)
      known.set(original, view)
      return view as Shown
    }

    function viewOf(screen: object): object {
      const view = new Proxy(screen, {
        get(_screen, key) {
          const value: unknown = Reflect.get(screen, key)
          if (!isThing(value) || typeof key !== 'string') return value
          // Vue asks for marks of its own.
          if (key === 'constructor' || key.startsWith('__v_') || isFixed(screen, key)) return value
          if (typeof value !== 'function') return see(value)
          if (!madeByScripts.has(value) || replacing.has(key) || writing.has(key))
            return calling(key, value as Called)
          // Listeners are removed by the function that was added.
          user = acting()
          goOnFor(user)
          return value
        },
        // Who keeps the record on the page means whichever is there.
        set: (_screen, key, value) =>
          Reflect.set(screen, key, value === record && current() === host.data ? shown : handedOver(value)),
      })
      views.set(view, { original: () => screen, acting })
      return view
    }

    function calling(key: string, call: Called): Called {
      const made = calls.get(call)
      if (made) return made
      const calledFor = new Proxy(call, {
        apply(_call, self, values: unknown[]) {
          const caller = ((isThing(self) && views.get(self)?.acting) || acting)()
          const tie = tieOf(caller)
          if (tie && hasLeft(tie) && (replacing.has(key) || writing.has(key))) return undefined
          if (showing.has(key) && isOutdated(`${key} ${String(values[0])}`, tie)) return undefined
          const asked = tie && replacing.has(key) ? (tie.goesAlong = {}) : undefined
          if (opening.has(key)) {
            caller.isWithUser = true
            followCallbacks(values[0])
          }
          const answer: unknown = onBehalfOf(caller, () =>
            Reflect.apply(
              call,
              originalOf(self),
              values.map((value) => handedOver(value)),
            ),
          )
          if (asked)
            void untilCome(answer).then(() => tie?.goesAlong === asked && (tie.goesAlong = undefined))
          return answer instanceof Promise ? kept(caller, answer) : answer
        },
      })
      views.set(calledFor, { original: () => call, acting })
      calls.set(call, calledFor)
      return calledFor
    }

    /** Scripts may hold on to the record, and write into it when another one is on the page. */
    const current = () => {
      const tie = tieOf(acting())
      return ((tie && hasLeft(tie) && tie.record) || host.record).data
    }
    /** Lists, and what else stands beside the record's own fields, belong to the page. */
    function holderOf(key?: PropertyKey): Row {
      const holder = current()
      if (key === undefined || holder === host.data || !host.voucherinfo.voucherno) return holder
      return isOfRecord(recordNames(host), String(key)) ? holder : host.data
    }
    const record = new Proxy<Row>(
      {},
      {
        ...reflected(holderOf),
        set(_record, key, value) {
          const run = acting()
          run.hasWritten = true
          const holder = holderOf(key)
          if (holder === host.data && isOutdated(key, tieOf(run))) return true
          return Reflect.set(holder, key, handedOver(value))
        },
      },
    )
    views.set(record, { original: current, acting })

    return see
  }

  return (run) => {
    let see: Lens | undefined
    return (value) => {
      see ??= lensFor(run)
      return see(value)
    }
  }
}

/** For a record that stands for another one: which that is, also by what is asked for. */
const reflected = (recordFor: (key?: PropertyKey) => Row): ProxyHandler<Row> => ({
  get: (_record, key) => Reflect.get(recordFor(key), key) as unknown,
  set: (_record, key, value) => Reflect.set(recordFor(key), key, value),
  has: (_record, key) => Reflect.has(recordFor(key), key),
  deleteProperty: (_record, key) => Reflect.deleteProperty(recordFor(key), key),
  ownKeys: () => Reflect.ownKeys(recordFor()),
  getOwnPropertyDescriptor: (_record, key) => Reflect.getOwnPropertyDescriptor(recordFor(), key),
})

/** Reads and writes whichever record is on the page. */
function recordOnPage(host: Host): Row {
  const handler = reflected(() => host.data)
  // It is none of Vue's own, which would hold on to the record of now.
  const get: typeof handler.get = (_record, key) =>
    (String(key).startsWith('__v_') ? undefined : Reflect.get(host.data, key)) as unknown
  return new Proxy<Row>({}, { ...handler, get })
}

/** Hands an answer on to a script, which still has to deal with its failure. */
function kept<Answer>(run: Run, answer: Promise<Answer>): Promise<Answer> {
  return new Promise((resolve) =>
    keep(run, 'answers', new Promise<void>((end) => resolve(answer.finally(end)))),
  )
}
