import { toRaw } from 'vue'
import type { Lens } from '@/lib/scripts/compile'
import type { Host, Row } from './host'
import { onBehalfOf, type Run } from './run'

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

type Called = (...values: unknown[]) => unknown

/** What the views stand for, for whoever gets one handed. */
const owners = new WeakMap<object, object>()

const ownerOf = (value: unknown): unknown =>
  typeof value === 'object' && value !== null ? (owners.get(value) ?? value) : value

/**
 * How a script that the record waits for sees its host, and the grids and items in it. What it calls there is done on its
 * behalf, however late. When the page shows another record by then, the script still has its own, and reaches nothing else.
 */
export function scriptView(host: Host, run: Run): Lens {
  const views = new WeakMap<object, object>()
  const calls = new WeakMap<Called, Called>()

  const isHost = (value: unknown) => toRaw(value) === toRaw(host)
  function belongs(value: object): boolean {
    const { form, parent } = toRaw(value) as { form?: unknown; parent?: unknown }
    return isHost(value) || isHost(form) || isHost(parent)
  }

  function see<Shown>(value: Shown): Shown {
    if (typeof value !== 'object' || value === null || owners.has(value) || !belongs(value)) return value
    const owner = toRaw(value)
    let view = views.get(owner)
    if (!view) {
      view = viewOf(value)
      views.set(owner, view)
      owners.set(view, value)
    }
    return view as Shown
  }

  const viewOf = <Owner extends object>(owner: Owner) =>
    new Proxy(owner, {
      get(_owner, key) {
        if (key === 'data' && isHost(owner)) return record
        const value: unknown = Reflect.get(owner, key)
        if (typeof value !== 'function' || typeof key !== 'string' || key === 'constructor') return see(value)
        return run.left && Object.hasOwn(toRaw(owner), key) ? never : calling(key, value as Called)
      },
      set: (_owner, key, value) => Boolean(run.left) || Reflect.set(owner, key, ownerOf(value)),
    })

  function calling(key: string, call: Called): Called {
    const known = calls.get(call)
    if (known) return known
    const made = new Proxy(call, {
      apply(_call, self, values: unknown[]) {
        if (replacing.has(key)) run.goesAlong = true
        return onBehalfOf(run, () => Reflect.apply(call, ownerOf(self), values.map(ownerOf)) as unknown)
      },
    })
    calls.set(call, made)
    return made
  }

  /** Scripts may hold on to the record. */
  const current = () => run.left ?? host.data
  const record = new Proxy<Row>(
    {},
    {
      get: (_record, key) => Reflect.get(current(), key) as unknown,
      set: (_record, key, value) => Reflect.set(current(), key, value),
      has: (_record, key) => Reflect.has(current(), key),
      deleteProperty: (_record, key) => Reflect.deleteProperty(current(), key),
      ownKeys: () => Reflect.ownKeys(current()),
      getOwnPropertyDescriptor: (_record, key) => Reflect.getOwnPropertyDescriptor(current(), key),
    },
  )

  return see
}

/** For a script whose record has left the page: it goes no further. */
const never = () => new Promise<never>(() => undefined)
