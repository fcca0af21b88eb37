import { inject, provide, type InjectionKey } from 'vue'
import type { Host } from './host'

const hostKey: InjectionKey<Host> = Symbol('host')

/** For the component that shows a host: everything inside it finds the host by `useHost`. */
export function provideHost(host: Host): void {
  provide(hostKey, host)
}

/** The nearest host around a component. */
export function useHost(): Host | null {
  return inject(hostKey, null)
}
