import { toRaw } from 'vue'

/** What is known of objects beside what they hold. It is made when somebody first asks, and goes with its object. */
export function knownOf<Known, Owner extends object = object>(
  make: (owner: Owner) => Known,
): (owner: Owner) => Known {
  const known = new WeakMap<Owner, Known>()
  return (owner) => {
    const raw = toRaw(owner)
    if (!known.has(raw)) known.set(raw, make(owner))
    return known.get(raw) as Known
  }
}

let last = 0

/** The same number for a record wherever it is moved and whatever becomes of its keys: what is drawn for it moves along. */
export const identityOf = knownOf(() => ++last)
