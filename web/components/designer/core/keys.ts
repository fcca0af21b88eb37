import type { ControlDescriptor } from '@common/design'
import { newKey } from '@/lib/format/keys'
import { walkAllGroups } from './tree'

/** Makes keys that nothing in a design has. */
export function keysFor(design: readonly ControlDescriptor[]): () => string {
  let taken: Set<unknown> | undefined
  return () => {
    taken ??= new Set([...walkAllGroups(design)].map(({ key }) => key))
    let key
    do key = newKey()
    while (taken.has(key))
    return key
  }
}
