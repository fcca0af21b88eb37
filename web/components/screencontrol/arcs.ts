/**
 * Drawings of rings are 200 by 200 with their middle at 0, so a radius is a percentage of what there is room for.
 * Angles are degrees, which begin at the right and run clockwise.
 */
export const ringBox = '-100 -100 200 200'

/** A radius as designers type it, such as "60%". */
export const radiusOf = (stored: unknown, standard: number) =>
  Math.min(Number.parseFloat(String(stored)) || standard, 100)

const at = (angle: number, radius: number) => {
  const radians = (angle * Math.PI) / 180
  return `${(Math.cos(radians) * radius).toFixed(3)} ${(Math.sin(radians) * radius).toFixed(3)}`
}

export function arcPath(from: number, to: number, radius: number): string {
  const sweep = to > from ? 1 : 0
  // One command can't draw a whole circle.
  const ends = [1, 2, 3].map((third) => at(from + ((to - from) * third) / 3, radius))
  return [`M${at(from, radius)}`, ...ends.map((end) => `A${radius} ${radius} 0 0 ${sweep} ${end}`)].join('')
}
