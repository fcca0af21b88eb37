import { onScopeDispose, toRaw } from 'vue'
import { walkControls, type ControlDescriptor } from '@common/design'
import type { Host } from './host'

/** The controls that an item hides: its own, or some inside it. */
type Hidden = () => readonly ControlDescriptor[]

const hiddenByItems = new WeakMap<object, Set<Hidden>>()

/** Called while an item is set up, which answers until it ends. */
export function followHidden(host: Host, hidden: Hidden): void {
  const items = hiddenByItems.get(toRaw(host)) ?? new Set()
  hiddenByItems.set(toRaw(host), items.add(hidden))
  onScopeDispose(() => items.delete(hidden))
}

/**
 * The inputs that the user has on the page, also where a tab, panel or drawer has to be opened for them. Those
 * that are hidden, or stand in something hidden, are none.
 */
export function inputsOnPage(host: Host, inputs = host.headInputs): ControlDescriptor[] {
  const hidden = new Set<ControlDescriptor>()
  for (const hiddenBy of hiddenByItems.get(toRaw(host)) ?? []) {
    for (const control of walkControls(hiddenBy())) hidden.add(toRaw(control))
  }
  return inputs.filter((control) => !hidden.has(toRaw(control)))
}
