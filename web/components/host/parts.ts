import { onScopeDispose, shallowReactive, toRaw, watch } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { knownOf } from '@/lib/identity'
import type { Host } from './host'
import type { Registries } from './registries'

/*
 * A portal part has controls and data sets of its own, and edits the record of the form around it. Both may have given
 * the same names: each finds its own control by them, and only without one that of the other.
 */

type Registry = Exclude<keyof Registries, 'refergrid'>

/** The parts on a host, in the order in which they came. */
export const partsOn = knownOf(() => shallowReactive(new Set<Host>()))

/** For a part that is being made: it belongs to its host as long as it lives. */
export function enterPart(part: Host): void {
  const parts = partsOn(part.form)
  parts.add(part)
  onScopeDispose(() => parts.delete(part))
}

/** Whoever looks after the whole record asks the controls of all of them. */
export const withParts = <One extends object>(host: One): (One | Host)[] => [host, ...partsOn(host)]

/** All inputs on the page that edit the record's head, and the filters: the host's own, then those of its parts. */
export const headInputsOf = (host: Pick<Host, 'headInputs'>): ControlDescriptor[] =>
  withParts(host).flatMap(({ headInputs }) => headInputs)

/** Tells each part once it has its controls, which come from the server and may be late for what the host has set. */
export function followParts(host: Host, take: (part: Host) => void): void {
  const taken = new WeakSet<object>()
  watch(
    () => [...partsOn(host)].filter(({ controls }) => controls.list.length),
    (parts) => {
      for (const part of parts) {
        const design = toRaw(part.controls)
        if (taken.has(design)) continue
        taken.add(design)
        take(part)
      }
    },
  )
}

export const isPart = (host: Host) => toRaw(host.form) !== toRaw(host)

/** The control of another host that goes by a name which the host itself has not given. */
function findBeside(host: Host, registry: Registry, name: string): unknown {
  const others = isPart(host) ? [host.form] : [...partsOn(host)].reverse()
  const owner = others.find((other) => Object.hasOwn(other[registry], name))
  // A control of the design may be late.
  return owner && !host.findControl(name) ? owner[registry][name] : undefined
}

const registries = new WeakSet<object>()

export const isRegistry = (value: object): boolean => registries.has(toRaw(value))

/** The controls of a host by their names. All that are listed are its own. */
function registryOf(hostOf: () => Host, registry: Registry): Record<string, never> {
  const controls = new Proxy<Record<string, never>>(
    {},
    {
      get(own, name, receiver) {
        const control: unknown = Reflect.get(own, name, receiver)
        // Vue asks for marks of its own.
        if (control !== undefined || typeof name !== 'string' || name.startsWith('__v_')) return control
        return findBeside(hostOf(), registry, name)
      },
    },
  )
  registries.add(controls)
  return controls
}

const seenFromParts = new WeakSet<object>()

/** The host around a part as the part's controls know it: they enter themselves with the part, and find its controls. */
export function hostAround(part: Host): Host {
  const ofPart = (key: PropertyKey): key is Registry => key !== 'refergrid' && key in registryNames
  const view = new Proxy(part.form, {
    get: (form, key) => Reflect.get(ofPart(key) ? part : form, key) as unknown,
    set: (form, key, value) => Reflect.set(form, key, value),
  })
  seenFromParts.add(view)
  return view
}

/** Whether a host is seen from one of its parts. */
export const isSeenFromPart = (host: object): boolean => seenFromParts.has(host)

const registryNames: Record<Registry, true> = {
  tbrefs: true,
  attachment: true,
  headattachment: true,
  docrefs: true,
  docinstance: true,
  zolvatreerefs: true,
  maps: true,
  calendar: true,
  videorefs: true,
  treerefs: true,
  comprefs: true,
  iframerefs: true,
  usertmpobj: true,
  bindcards: true,
  timerrefs: true,
}

export const emptyRegistries = (hostOf: () => Host): Registries =>
  Object.fromEntries(
    (Object.keys(registryNames) as Registry[]).map((name) => [name, registryOf(hostOf, name)]),
  ) as unknown as Registries
