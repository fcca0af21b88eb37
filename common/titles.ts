import { foldCase } from './fold-case'

/** Without what people write around a title: blanks and line ends, and the star of a required column. */
const plainTitle = (title: string): string =>
  foldCase(title.replace(/\s/g, '').replace(/^[*＊]+|[*＊]+$/g, ''))

/** Units that don't change what a number says. Thousands do, and so does a tax. */
const unit =
  /[(（[【](?:元|人民币|rmb|cny|[¥￥]|[个件台只箱包套支瓶盒袋张本双条根块片把桶卷份次人天]|公斤|千克|kg|米|m|小时|必填|选填|required|optional)[)）\]】]$/i

const withoutUnit = (title: string): string => plainTitle(plainTitle(title).replace(unit, ''))

const readings = [(title: string) => title, plainTitle, withoutUnit]

/**
 * What the headings of a sheet stand for, by their places. A title counts as it is written; whoever wrote it a little
 * otherwise means it too, as long as no other heading or title is alike.
 */
export function meantBy<One>(
  headings: readonly string[],
  all: readonly One[],
  titlesOf: (one: One) => readonly string[],
): Map<number, One> {
  const found = new Map<number, One>()
  const open = new Set(all)
  for (const read of readings) {
    const isExact = read === readings[0]
    const left = headings.flatMap((heading, place) =>
      heading.trim() && !found.has(place) ? [{ place, text: read(heading) }] : [],
    )
    if (!left.length) break
    const byTitle = new Map<string, Set<One>>()
    for (const one of open)
      for (const title of titlesOf(one)) {
        // A unit in a title of ours tells it from others.
        const text = isExact ? title : plainTitle(title)
        byTitle.set(text, (byTitle.get(text) ?? new Set<One>()).add(one))
      }
    for (const { place, text } of left) {
      const fitting = [...(byTitle.get(text) ?? [])].filter((one) => open.has(one))
      const [first] = fitting
      const isClear =
        isExact ||
        (fitting.length === 1 && left.every((other) => other.place === place || other.text !== text))
      if (first === undefined || !isClear) continue
      found.set(place, first)
      open.delete(first)
    }
  }
  return found
}
