/** The first and the last page, and between them the neighbours of the current one. */
export function nearPages(current: number, count: number, most = 5): number[] {
  const length = Math.min(most, count)
  const first = Math.max(1, Math.min(current - Math.floor(most / 2), count - length + 1))
  return Array.from({ length }, (_, place) => (!place ? 1 : place === length - 1 ? count : first + place))
}
