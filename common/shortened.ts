/** A text of at most so many units, with "…" in place of the rest. No emoji and no accent is cut in two. */
export function shortened(text: string, most = 40): string {
  if (text.length <= most) return text
  // A sign at the edge is only known with what follows it.
  const cut = new Intl.Segmenter().segment(text.slice(0, most + 1)).containing(most - 1)
  return `${text.slice(0, cut?.index)}…`
}
