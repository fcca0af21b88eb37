/*
 * Checks that regionFinder matches full, short and changed names to the known regions, and finds
 * nothing for a mere fragment.
 */
import { expect, test } from 'vitest'
import { regionFinder } from './names'
import { regionCodes } from './regions'

test.each([
  ['广东省', '广东'],
  ['新疆维吾尔自治区', '新疆'],
  ['内蒙古自治区', '内蒙古'],
  ['吉林省', '吉林'],
  ['吉林市', '吉林市'],
  ['海南省', '海南'],
  ['青岛', '青岛市'],
  ['延边', '延边朝鲜族自治州'],
  ['昌都市', '昌都地区'],
  ['广', undefined],
])('%s is the region %s', (name, region) => {
  expect(regionFinder(Object.keys(regionCodes))(name)).toBe(region)
})
