import type { ControlDescriptor } from '@common/design'
import { newKey, renewKeys } from '@/lib/format/keys'
import { walkAllGroups } from './tree'

/** Gives a copy, and all in it, keys and names that nothing else in a design has. */
export function renew(copy: ControlDescriptor, design: readonly ControlDescriptor[]): void {
  copy.key ||= 'new'
  copy.name ||= 'new'
  renewKeys([copy], keysFor(design))
}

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
