import { inject, provide, type InjectionKey } from 'vue'
import type { ControlDefinition } from './control'

/**
 * The types of controls that a kind of page knows, and what it does otherwise. No member of the host: a portal part on a
 * form draws with another set than the form around it.
 */
export interface ControlSet {
  find(type?: string): ControlDefinition
  /** The same with other or more types. */
  with(types: readonly ControlDefinition[]): ControlSet
}

export interface ControlSetOptions {
  types: readonly ControlDefinition[]
  /** What is drawn for a type that nobody knows. */
  unknown: ControlDefinition
}

export function controlSet(options: ControlSetOptions): ControlSet {
  const byType = new Map(options.types.map((control) => [control.type, control]))
  return {
    find: (type = '') => byType.get(type) ?? options.unknown,
    with: (types) => controlSet({ ...options, types: [...options.types, ...types] }),
  }
}

const controlsKey: InjectionKey<ControlSet> = Symbol('controls')

/** For the component that shows a page, beside `provideHost`. */
export function provideControls(set: ControlSet): void {
  provide(controlsKey, set)
}

export function useControls(): ControlSet {
  const set = inject(controlsKey, undefined)
  if (!set) throw new Error('A form item needs a set of controls around it')
  return set
}
