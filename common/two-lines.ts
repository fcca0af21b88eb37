/** Where a line may end: behind words and hyphens, and at each Chinese character. */
const breaks = /(?<=[-\s\u2e80-\uffff])(?=\S)|(?=[\u2e80-\uffff])/

/** The least width at which a title takes no more than two lines and none of its words breaks. */
export function twoLineWidth(title: string, widthOf: (text: string) => number): number {
  const parts = title.trim().split(breaks)
  const widths = parts.map((part) => widthOf(part))
  let first = 0
  let second = widths.reduce((sum, width) => sum + width, 0)
  let least = second
  for (const [place, part] of parts.entries()) {
    // A space at the end of a line takes no room.
    const line = first + widthOf(part.trimEnd())
    first += widths[place] ?? 0
    second -= widths[place] ?? 0
    least = Math.min(least, Math.max(line, second))
  }
  return least
}
