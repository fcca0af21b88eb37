/** Random digits, 14 at most, the first of them never 0; then the time in milliseconds when it is asked for. */
export function randomCode(count = 4, withTime = false): string {
  const digits = Math.min(count || 4, 14)
  const number = Math.floor((1 + 9 * Math.random()) * 10 ** (digits - 1))
  return `${number}${withTime ? Date.now() : ''}`
}
