/** What is read when it is first asked for, and then known. */
export function once<Value extends object>(read: () => Value): () => Value {
  let value: Value | undefined
  return () => (value ??= read())
}

/** The same of each thing that is asked about, for as long as that is there. */
export function onceFor<Thing extends object, Value, More extends unknown[]>(
  read: (thing: Thing, ...more: More) => Value,
): (thing: Thing, ...more: More) => Value {
  const known = new WeakMap<Thing, Value>()
  return (thing, ...more) => {
    const value = known.get(thing) ?? read(thing, ...more)
    known.set(thing, value)
    return value
  }
}
