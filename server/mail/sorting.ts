/*
 * A merge sort that lets other work in before each merge. Halves are sorted one after the other,
 * down to pieces small enough to sort at once.
 */
import { yieldToOthers } from '../core/pace'

type Compare<Item> = (a: Item, b: Item) => number

/** Sorts a list that would hold the server up in one go. */
export async function sortInPieces<Item>(items: readonly Item[], compare: Compare<Item>): Promise<Item[]> {
  // Copied first, because sort changes its list in place.
  if (items.length <= 5000) return [...items].sort(compare)
  const middle = Math.ceil(items.length / 2)
  const left = await sortInPieces(items.slice(0, middle), compare)
  const right = await sortInPieces(items.slice(middle), compare)
  await yieldToOthers()
  return merged(left, right, compare)
}

function merged<Item>(left: readonly Item[], right: readonly Item[], compare: Compare<Item>): Item[] {
  const result: Item[] = []
  let next = 0
  for (const item of left) {
    // Strictly less, so of equal items the left one stays first, as with the built-in sort.
    for (let other = right[next]; other !== undefined && compare(other, item) < 0; other = right[++next])
      result.push(other)
    result.push(item)
  }
  return result.concat(right.slice(next))
}
