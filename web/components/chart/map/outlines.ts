import { addMap } from '@/kit/chart/parts/map'
import { fetchFile } from '@/lib/files/fetch'
import { regionFinder } from './names'
import { regionCodes } from './regions'

/** A region whose outlines the drawing library knows. */
export interface Region {
  /** What the library calls its map. */
  map: string
  /** The names of its parts. */
  parts: ReadonlySet<string>
}

interface Outlines {
  features: { properties: { name: string } }[]
}

const country = { name: '中国', code: '100000' }
const findRegion = regionFinder(Object.keys(regionCodes))
const loaded = new Map<string, Promise<Region>>()

/** Loads the outlines of a region, once; nothing for a name that no region has. */
export function loadRegion(name: string): Promise<Region> | undefined {
  const code = name === country.name ? country.code : regionCodes[findRegion(name) ?? '']
  if (!code) return undefined
  let region = loaded.get(code)
  if (!region) {
    region = load(code)
    loaded.set(code, region)
    // It may be there next time.
    region.catch(() => loaded.delete(code))
  }
  return region
}

async function load(code: string): Promise<Region> {
  const answer = await fetchFile(`map/${code}.json`)
  // The library adds the inset of the South China Sea to the map of this name.
  const map = code === country.code ? 'china' : code
  const outlines = (await answer.json()) as Outlines
  addMap(map, outlines)
  const names = outlines.features.map(({ properties }) => properties.name)
  return { map, parts: new Set(map === 'china' ? [...names, '南海诸岛'] : names) }
}
