/** Parts of a list that are not too long, nor too large unless it is by a single item. */
export function* portionsOf<Item>(
  items: readonly Item[],
  most: { count: number; size: number },
  sizeOf: (item: Item) => number = () => 0,
): Generator<Item[]> {
  let portion: Item[] = []
  let size = 0
  for (const item of items) {
    size += sizeOf(item)
    if (portion.length && (portion.length >= most.count || size > most.size)) {
      yield portion
      portion = []
      size = sizeOf(item)
    }
    portion.push(item)
  }
  if (portion.length) yield portion
}
