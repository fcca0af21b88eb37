/*
 * Checks how text becomes choice codes, first for single names, then for lists that use the same
 * finder.
 */
import { expect, it } from 'vitest'
import { codeFinder, offeredIn } from './choices'

it('finds choices however their names are written, but none that several may mean', () => {
  const choices = [
    { code: '1', name: 'Yes' },
    { code: 'a', name: 'Open' },
    { code: 'b', name: 'OPEN' },
  ]
  // Exact spelling tells Open from OPEN; 'open' fits both equally.
  const texts = ['yes', ' YES ', 'Open', 'OPEN', 'open', 'Yess']
  expect(texts.map(codeFinder(choices))).toEqual(['1', '1', 'a', 'b', undefined, undefined])
})

it('finds several choices whatever stands between their names, which may hold commas themselves', () => {
  const choices = ['红', '绿', 'Acme, Inc.'].map((name, place) => ({ code: String(place), name }))
  const find = (text: string) => offeredIn(choices, text, codeFinder(choices))
  // Three pieces are tried before one, so Acme, Inc. stays whole; a slash separates nothing.
  const texts = ['红,绿', '绿；红', '红、Acme, Inc.;绿', '红/绿']
  expect(texts.map(find)).toEqual(['0,1', '1,0', '0,2,1', undefined])
})
