import { inject, provide, type InjectionKey } from 'vue'
import type { Host } from './host'

const hostKey: InjectionKey<Host | null> = Symbol('host')
const partKey: InjectionKey<Host | null> = Symbol('part')

/** For the component that shows a host: everything inside it finds the host by `useHost`. Null hides the one around it. */
export function provideHost(host: Host | null): void {
  provide(hostKey, host)
  // What stands in a part's dialog is no longer in the part.
  provide(partKey, null)
}

/** The nearest host around a component. */
export function useHost(): Host | null {
  return inject(hostKey, null)
}

/** For the component that shows a portal part. Its controls keep the host around it, beside the part's own data sets. */
export function providePart(part: Host): void {
  provide(partKey, part)
}

/** The portal part that a component stands in. */
export function usePart(): Host | null {
  return inject(partKey, null)
}
