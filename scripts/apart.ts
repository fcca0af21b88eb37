// Test files of the clients share processes, and the DOM's classes with them: this keeps the files apart.
import { randomUUID } from 'node:crypto'
import { BroadcastChannel } from 'node:worker_threads'
import { afterAll } from 'vitest'

/** The DOM has no BroadcastChannel. Files don't hear each other's. */
const file = randomUUID()
Object.assign(globalThis, {
  BroadcastChannel: class extends BroadcastChannel {
    constructor(name: string) {
      super(`${file} ${name}`)
    }
  },
})

/** Vue ignores events that are as old as their listener. Tests may click in the millisecond in which a button came. */
Object.assign(globalThis.Event.prototype, { _vts: Infinity })

/** Tests give elements sizes, which they don't have without a browser. */
const { Element, HTMLElement } = globalThis as unknown as Record<string, { prototype: object } | undefined>
const shared = [Element, HTMLElement].flatMap((kind) => kind?.prototype ?? [])
const before = shared.map((prototype) => Object.getOwnPropertyDescriptors(prototype))
afterAll(() => {
  for (const [place, prototype] of shared.entries()) {
    for (const name of Reflect.ownKeys(prototype)) {
      if (!(name in (before[place] ?? {}))) Reflect.deleteProperty(prototype, name)
    }
    Object.defineProperties(prototype, before[place] ?? {})
  }
})
