import { toRaw } from 'vue'
import { tracked } from '@/lib/request/tracking'
import type { Lens } from '@/lib/scripts/compile'
import type { Host, Row } from './host'
import { isSeenFromPart } from './parts'
import { keep, onBehalfOf, runNow, type Run } from './run'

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

/** What else writes into the record on the page. */
const writing = new Set<PropertyKey>(['addRow', 'copyRow', 'delRow', 'setReferFieldValues'])

/** A script may wait for what the user does there. */
const opening = new Set<PropertyKey>(['showDialog', 'openDrawer'])

export type Called = (...values: unknown[]) => unknown
type Given = [work: Called, delay?: number, ...given: unknown[]]
type Later = (run: Run, ...given: Given) => unknown

/** What the views stand for. The system's own code never works with a view. */
const originals = new WeakMap<object, () => object>()

const originalOf = (value: unknown): unknown =>
  typeof value === 'object' && value !== null ? (originals.get(value)?.() ?? value) : value

/**
 * How a script that the record waits for sees its host, and the grids and items in it. What it calls there is done on its
 * behalf, however late. When the page shows another record by then, the script still has its own and leaves that one alone.
 */
export function lensOf(host: Host, run: Run, later: Later): Lens {
  let see: Lens | undefined
  return (value) => {
    see ??= viewFrom(host, run, later)
    return see(value)
  }
}

function viewFrom(host: Host, run: Run, later: Later): Lens {
  /** What one script has left behind for others works for them. */
  const acting = () => runNow() ?? run
  const views = new WeakMap<object, object>()
  const calls = new WeakMap<Called, Called>()
  const own = new Map<unknown, unknown>([
    [setTimeout, (...given: Given) => later(acting(), ...given)],
    [fetch, (...given: Parameters<typeof fetch>) => fetchFor(acting(), ...given)],
  ])

  const isHost = (value: unknown) => toRaw(value) === toRaw(host)
  function belongs(value: object): boolean {
    const { form, parent } = toRaw(value) as { form?: unknown; parent?: unknown }
    return isHost(value) || isHost(form) || isHost(parent)
  }

  function see<Shown>(value: Shown): Shown {
    if (typeof value === 'function') return (own.get(value) ?? value) as Shown
    if (typeof value !== 'object' || value === null || originals.has(value)) return value
    if (toRaw<object>(value) === toRaw(host.data)) return record as Shown
    if (!belongs(value)) return value
    const original = isSeenFromPart(value) ? value : toRaw<object>(value)
    const view = views.get(original) ?? viewOf(value)
    views.set(original, view)
    return view as Shown
  }

  function viewOf(screen: object): object {
    const view = new Proxy(screen, {
      get(_screen, key) {
        const value: unknown = Reflect.get(screen, key)
        if (typeof value !== 'function' || typeof key !== 'string' || key === 'constructor') return see(value)
        return calling(key, value as Called)
      },
      set: (_screen, key, value) => Reflect.set(screen, key, originalOf(value)),
    })
    originals.set(view, () => screen)
    return view
  }

  function calling(key: string, call: Called): Called {
    const known = calls.get(call)
    if (known) return known
    const made = new Proxy(call, {
      apply(_call, self, values: unknown[]) {
        const caller = acting()
        const { tie } = caller
        if (tie?.record.left && (replacing.has(key) || writing.has(key))) return undefined
        if (tie && replacing.has(key)) tie.goesAlong = true
        if (opening.has(key)) caller.isWithUser = true
        const answer: unknown = onBehalfOf(caller, () =>
          Reflect.apply(call, originalOf(self), values.map(originalOf)),
        )
        return tie && answer instanceof Promise ? kept(caller, answer) : answer
      },
    })
    calls.set(call, made)
    return made
  }

  /** Scripts may hold on to the record, and write into it when another one is on the page. */
  const current = () => acting().tie?.record.left ?? host.data
  const record = new Proxy<Row>(
    {},
    {
      get: (_record, key) => Reflect.get(current(), key) as unknown,
      set: (_record, key, value) => Reflect.set(current(), key, originalOf(value)),
      has: (_record, key) => Reflect.has(current(), key),
      deleteProperty: (_record, key) => Reflect.deleteProperty(current(), key),
      ownKeys: () => Reflect.ownKeys(current()),
      getOwnPropertyDescriptor: (_record, key) => Reflect.getOwnPropertyDescriptor(current(), key),
    },
  )
  originals.set(record, current)

  return see
}

/** Hands an answer on to a script, which still has to deal with its failure. */
function kept<Answer>({ answers }: Run, answer: Promise<Answer>): Promise<Answer> {
  return new Promise((resolve) => keep(answers, new Promise<void>((end) => resolve(answer.finally(end)))))
}

/** A request like any other, and so is the reading of what it brings. */
async function fetchFor(run: Run, ...given: Parameters<typeof fetch>): Promise<Response> {
  const response = await onBehalfOf(run, () => tracked(fetch(...given)))
  for (const read of ['json', 'text', 'blob', 'arrayBuffer', 'formData'] as const)
    response[read] = () => onBehalfOf(run, () => tracked(Response.prototype[read].call(response)))
  return response
}
