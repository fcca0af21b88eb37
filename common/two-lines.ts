/** Where a line may end: behind words and hyphens, and at each Chinese character. */
const breaks = /(?<=[-\s\u2e80-\uffff])(?=\S)|(?=[\u2e80-\uffff])/

/** The least width at which a title takes no more than two lines and none of its words breaks. */
export function twoLineWidth(title: string, widthOf: (line: string) => number): number {
  const parts = title.trim().split(breaks)
  const line = (start: number, end?: number) => widthOf(parts.slice(start, end).join('').trimEnd())
  return Math.min(...parts.map((_, place) => Math.max(line(0, place), line(place))))
}
