import { toast } from '../messages'
import { calculateDistance, type Point } from './distance'
import { openMaps, type MapService } from './maps'

/** Searches a driving route and hands on what the map service found. */
export async function driveMap(
  origin: Point,
  destination: Point,
  waypoints: readonly Point[] | undefined,
  onRoute: (result: unknown) => void,
): Promise<void> {
  const stops = waypoints ?? []
  let maps: MapService | undefined
  try {
    maps = await openMaps()
  } catch (error) {
    console.error(error)
    return toast.warning('导航失败')
  }
  if (!maps) return onRoute(straightRoute([origin, ...stops, destination]))
  const options = stops.length ? { waypoints: stops } : {}
  new maps.Driving({ policy: 0 }).search(origin, destination, options, (status, result) => {
    if (status === 'complete') onRoute(result)
    else toast.warning('导航失败')
  })
}

/** Stands in for a route while there is no map service, in the same form; `sample` tells them apart. */
function straightRoute(points: Point[]) {
  const legs = points.slice(1).map((end, index) => {
    const start = points[index] as Point
    const distance = Math.round(calculateDistance(start, end) * 1000)
    return { start_location: start, end_location: end, distance, instruction: '直线', path: [start, end] }
  })
  const distance = legs.reduce((sum, leg) => sum + leg.distance, 0)
  return { info: 'OK', sample: true, routes: [{ distance, steps: legs }] }
}
