import { isBlank } from '@common/blank'
import { valueAt } from './conditions'
import type { Panel } from './panel'
import type { Target } from './rows'

/** A setting that holds what another one is called by, alone or in a list. */
export type Holder = readonly [target: Target, path: string]

/**
 * Lets settings that name something go on doing so: the result gives each of them that holds this name the next one.
 * While a name is typed, it may be that of something else for a moment, so they are found only once.
 */
export function followName(name: unknown, holders: readonly Holder[], panel: Panel): (next: unknown) => void {
  let last = name
  const found = isBlank(name)
    ? []
    : holders.flatMap(([target, path]) => {
        const held = valueAt(target, path)
        if (held === name)
          return (next: unknown) => valueAt(target, path) === last && panel.edit(target, path, next)
        if (!Array.isArray(held) || !held.includes(name)) return []
        const others = held as unknown[]
        const place = others.indexOf(name)
        return (next: unknown) =>
          panel.edit(
            target,
            path,
            others.map((one, index) => (index === place ? next : one)),
          )
      })
  return (next) => {
    for (const hold of found) hold(next)
    last = next
  }
}
