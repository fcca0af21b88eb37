export type Point = [latitude: number, longitude: number]

const radius = 6_378_137
const radians = (degrees: number) => (degrees * Math.PI) / 180

/** "350 m" or "9,201 km", for people. */
export function shownDistance(metres: number): string {
  const [length, unit] = metres < 1000 ? [metres, 'm'] : [metres / 1000, 'km']
  const digits = { maximumFractionDigits: length < 10 && unit === 'km' ? 1 : 0 }
  return `${length.toLocaleString('en-US', digits)} ${unit}`
}

/** Metres along the earth's surface, with two decimals. */
export function calcDistance(from: Point, to: Point): string {
  const [latitude1, latitude2] = [radians(from[0]), radians(to[0])]
  const cosine =
    Math.sin(latitude1) * Math.sin(latitude2) +
    Math.cos(latitude1) * Math.cos(latitude2) * Math.cos(radians(from[1] - to[1]))
  // Rounding may put it above 1 for one and the same place.
  return (radius * Math.acos(Math.min(1, Math.max(-1, cosine)))).toFixed(2)
}
