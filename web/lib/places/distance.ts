/** Longitude and latitude in degrees, as numbers or as their texts. */
export type Point = readonly [lng: number | string, lat: number | string]

const earthRadius = 6371

/** The great-circle distance in kilometres. */
export function calculateDistance(a: Point, b: Point): number {
  const latA = radians(a[1])
  const latB = radians(b[1])
  const halfLat = (latB - latA) / 2
  const halfLng = (radians(b[0]) - radians(a[0])) / 2
  const h = Math.sin(halfLat) ** 2 + Math.cos(latA) * Math.cos(latB) * Math.sin(halfLng) ** 2
  // Rounding can lift h above 1 between opposite points of the earth.
  return earthRadius * 2 * Math.atan2(Math.sqrt(h), Math.sqrt(Math.max(0, 1 - h)))
}

const radians = (degrees: number | string) => (Number(degrees) * Math.PI) / 180
