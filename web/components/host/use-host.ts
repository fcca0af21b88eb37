import { inject, provide, type InjectionKey } from 'vue'
import type { FormHost } from './host'

const hostKey: InjectionKey<FormHost> = Symbol('host')

/** For the component that shows a host: everything inside it finds the host by `useHost`. */
export function provideHost(host: FormHost): void {
  provide(hostKey, host)
}

/** The nearest host around a component. */
export function useHost(): FormHost | null {
  return inject(hostKey, null)
}
