import { computed, inject, provide, type ComputedRef, type InjectionKey } from 'vue'

const selectedKey: InjectionKey<ComputedRef<unknown>> = Symbol('selected in the tree')

/** For the outermost tree: its lines compare their key with this one, so that a selection redraws two of them. */
export function provideSelected(selected: () => unknown): void {
  if (inject(selectedKey, null)) return
  provide(
    selectedKey,
    computed(() => (selected() as { key?: unknown } | null | undefined)?.key),
  )
}

export function useSelectedKey(): ComputedRef<unknown> {
  return inject(selectedKey, () => computed(() => undefined), true)
}
