import type { ComputedRef, InjectionKey } from 'vue'

/** Codes on the way from the menu's top to the active tab's function. */
export const currentPath: InjectionKey<ComputedRef<Set<string>>> = Symbol('currentPath')
