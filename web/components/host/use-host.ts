import { inject, provide, type InjectionKey } from 'vue'
import type { Host } from './host'

const hostKey: InjectionKey<Host | null> = Symbol('host')

/** For the component that shows a host: everything inside it finds the host by `useHost`. Null hides the one around it. */
export function provideHost(host: Host | null): void {
  provide(hostKey, host)
}

/** The nearest host around a component. */
export function useHost(): Host | null {
  return inject(hostKey, null)
}
