export interface Segment {
  text: string
  isMarked: boolean
}

/** A view's findings, as words of its text: a subquery shows by its "select". */
export const marksOf = (findings: string): string[] =>
  findings.replace('子查询', 'select').split(',').filter(Boolean)

/** Parts a text at every occurrence of the marks, capitals minded. */
export function markText(text: string, marks: readonly string[]): Segment[] {
  if (!marks.length) return [{ text, isMarked: false }]
  const literal = marks.map((mark) => mark.replace(/[$()*+.?[\\\]^{|}]/g, '\\$&'))
  return text
    .split(new RegExp(`(${literal.join('|')})`))
    .map((part, index) => ({ text: part, isMarked: index % 2 === 1 }))
    .filter((segment) => segment.text)
}
