/** What is read when it is first asked for, and then known. */
export function once<Value extends object>(read: () => Value): () => Value {
  let value: Value | undefined
  return () => (value ??= read())
}

/** The same of each thing or text that is asked about. What is known of a thing goes with it. */
export function onceFor<Thing extends object | string, Value, More extends unknown[]>(
  read: (thing: Thing, ...more: More) => Value,
): (thing: Thing, ...more: More) => Value {
  const [things, texts] = [new WeakMap<object, Value>(), new Map<string, Value>()]
  return (thing, ...more) => {
    const known = (typeof thing === 'string' ? texts : things) as Map<Thing, Value>
    if (!known.has(thing)) known.set(thing, read(thing, ...more))
    return known.get(thing) as Value
  }
}
