/*
 * Makes all maps once from the installed outline files and holds them against the table of region
 * codes, in both directions: from a name to its map, and from a drawn part back to a name.
 */
import { expect, test } from 'vitest'
import { regionCodes } from '../web/components/chart/map/regions.ts'
import { regionMaps } from './region-maps.ts'

const maps = regionMaps()
/**
 * A missing map counts as one without parts, so that the test can name the region instead of
 * failing in `JSON.parse`.
 */
const partsOf = (code = '') => {
  const { features } = JSON.parse(maps.get(code) ?? '{"features":[]}') as {
    features: { properties: { name: string } }[]
  }
  return features.map(({ properties }) => properties.name)
}

test('every region has a map, and who clicks a province or a city finds the next one', () => {
  expect(Object.keys(regionCodes)).toHaveLength(378)
  expect(Object.entries(regionCodes).filter(([, code]) => !partsOf(code).length)).toEqual([])
  expect(partsOf('100000').filter((name) => !(name in regionCodes))).toEqual([])
})

// The last row stands for counties directly under their province: one code, four outlines.
test.each([
  ['昌都地区', ['昌都地区']],
  ['毕节市', ['毕节市']],
  ['吉林市', ['吉林市']],
  ['崇明县', ['崇明县']],
  ['湖北省直辖县市', ['仙桃市', '潜江市', '天门市', '神农架林区']],
])('the map of %s', (name, parts) => {
  expect(partsOf(regionCodes[name])).toEqual(parts)
})

test('a city that is a province shows its districts, and a province the cities by the names of the table', () => {
  // No outline is called 北京市, so its map falls back to the whole province.
  expect(partsOf(regionCodes['北京市'])).toEqual(partsOf(regionCodes['北京']))
  expect(partsOf(regionCodes['西藏'])).toEqual(expect.arrayContaining(['昌都地区', '山南地区', '拉萨市']))
})
