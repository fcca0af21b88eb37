/*
 * Pins which values become a picture's address and which give the empty text.
 */
import { expect, test, vi } from 'vitest'
import { pictureAddress } from './picture-address'

// The base ends in a slash, so a path gives the same address with or without its own.
vi.mock('../server', () => ({ baseUrl: () => 'http://server/' }))

test.each([
  ['files/a.png', 'http://server/files/a.png'],
  ['/files/a.png', 'http://server/files/a.png'],
  ['https://else.where/a.png', 'https://else.where/a.png'],
  ['data:image/png;base64,AAAA', 'data:image/png;base64,AAAA'],
  ['javascript:alert(1)//http://', ''],
  [null, ''],
])('%j is the picture at %j', (value, address) => {
  expect(pictureAddress(value)).toBe(address)
})
