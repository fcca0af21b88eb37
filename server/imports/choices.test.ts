import { expect, it } from 'vitest'
import { codeFinder } from './choices'

it('finds choices however their names are written, but none that several may mean', () => {
  const choices = [
    { code: '1', name: 'Yes' },
    { code: 'a', name: 'Open' },
    { code: 'b', name: 'OPEN' },
  ]
  const texts = ['yes', ' YES ', 'Open', 'OPEN', 'open', 'Yess']
  expect(texts.map(codeFinder(choices))).toEqual(['1', '1', 'a', 'b', undefined, undefined])
})
