// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import { viewerAddress } from './viewer-address'

/**
 * What comes before the encoded address of a file from another server.
 */
const relay = 'http://server/sysplat/dataget/data.ashx?type=getcontentfromurl1&url='

test.each([
  ['/files/a b&c.pdf', true, '1', 'http://server/files/a b&c.pdf'],
  ['HTTP://SERVER/files/a.pdf', false, '0', 'http://server/files/a.pdf'],
  ['files/3#楼.pdf#page=2', true, '1', 'http://server/files/3%23楼.pdf#page=2'],
  ['files/http.pdf', true, '1', 'http://server/files/http.pdf'],
  ['https://other/a.pdf?x=1&y=2', false, '0', `${relay}https%3A%2F%2Fother%2Fa.pdf%3Fx%3D1%26y%3D2`],
])('%s', (url, mayDownload, dl, file) => {
  const [page, query] = viewerAddress(url, mayDownload).split('?')
  expect(page).toBe('pdf/web/viewer.html')
  // `URLSearchParams` takes off one layer of encoding. The foreign address stays encoded inside
  // the relay's own query, so its `&y=2` is not taken for a parameter of the relay.
  expect(Object.fromEntries(new URLSearchParams(query))).toEqual({ dl, file })
})

test('nothing is shown without an address, or for one that would run', () => {
  // The script holds the word `http`, so looking for that word alone would not be enough to refuse
  // it.
  expect(['', undefined, 'javascript:alert("http")'].map((url) => viewerAddress(url, true))).toEqual([
    '',
    '',
    '',
  ])
})
