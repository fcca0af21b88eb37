// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { handAddress, standBy, standbyAddress, standDown } from './standby'

const start = () => Promise.resolve()

// An accepted address has a hash and resolves to the waiting page's own URL with nothing but the
// hash changed. `/zolva/go.htm` fails for want of a hash, and the one with `?host=` because its
// query is lost when the hash alone is resolved against the page.
test.each([
  ['#/show?formid=order', true],
  ['/zolva/go.htm#/pwd', true],
  ['/zolva/go.htm', false],
  ['/zolva/go.htm?host=https://other.example/#/show', false],
  ['/report.htm#/show', false],
  ['https://other.example/zolva/go.htm#/show', false],
])('a page that stands by takes %s: %s', (address, takes) => {
  // An accepted address replaces this one and uses up the start, so each case sets both anew.
  history.replaceState(null, '', '/zolva/go.htm' + standbyAddress)
  standBy(start)
  const expected = takes ? new URL(address, location.href).href : location.href
  expect(handAddress(window, address)).toBe(takes ? start : undefined)
  expect(location.href).toBe(expected)
})

test('a page that misses some code takes no address', () => {
  standBy(start)
  standDown()
  expect(handAddress(window, '#/show')).toBeUndefined()
})

test("the browser's own page, shown while the server was away, takes no address", () => {
  const unreached = {
    get startPage(): never {
      throw new DOMException('Blocked a frame from accessing a cross-origin frame', 'SecurityError')
    },
  }
  // The getter throws on the first read of `startPage`, so the page's location is never touched.
  expect(handAddress(unreached as unknown as Window, '#/show')).toBeUndefined()
})
