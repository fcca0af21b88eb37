import { inject, provide, type InjectionKey } from 'vue'
import type { ControlDescriptor } from '@common/design'

const containerKey: InjectionKey<ControlDescriptor> = Symbol('container')

/** For borders of big screens: what they hold writes its key as `flag` into the descriptor, "measure again". */
export function provideContainer(config: ControlDescriptor): void {
  provide(containerKey, config)
}

/** The nearest border around a control, where it stands in one. */
export function useContainer(): ControlDescriptor | undefined {
  return inject(containerKey, undefined)
}
