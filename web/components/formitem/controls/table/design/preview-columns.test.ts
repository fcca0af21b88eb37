import { expect, test } from 'vitest'
import { previewHeaders } from './preview-columns'

test('headers gather below those of their group, whose width counts hidden columns, and fixed ones keep to their side', () => {
  const { tracks, headers } = previewHeaders([
    { label: 'A', parentlabel: 'P', width: 100 },
    { label: 'B', parentlabel: 'P', width: 50, visible: false },
    { label: 'C', width: '20%' },
    { label: 'D', width: 60, fixed: 'left' },
  ])
  expect(tracks).toBe('60px 100px 50px minmax(80px, 20fr)')
  expect(headers.map(({ title, place }) => [title, place.gridColumn, place.gridRow])).toEqual([
    ['D', 1, '1 / 3'],
    ['A', 2, '2'],
    ['P', '2 / 4', '1'],
    ['C', 4, '1 / 3'],
  ])
})
