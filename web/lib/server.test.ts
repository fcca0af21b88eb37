import { expect, test } from 'vitest'
import { findServer } from './server'

const place = (href: string, rest = {}) => {
  const page = new URL(href)
  return findServer({ page, clientType: 'framework', ...rest }).baseUrl
}

test.each([
  ['http://host/apps/erp/zolva/go.htm#/login', {}, 'http://host/apps/erp/'],
  ['http://host:81/zolva/go.htm', {}, 'http://host:81/'],
  ['http://host/zolva/x/zolva/go.htm', {}, 'http://host/zolva/x/'],
  ['http://host:8080/go.htm', {}, 'http://host/his/'],
  ['http://host/go.htm', { clientType: 'core', devServer: 'http://dev/' }, 'http://dev/'],
  ['http://host/zolva/go.htm', { storedHost: 'https://other/' }, 'https://other/'],
  // The first step asks for the edition of the entry page, not for the stored one.
  ['http://host/go.htm', { storedType: 'core' }, 'http://host/his/'],
])('%s %j', (href, rest, expected) => {
  expect(place(href, rest)).toBe(expected)
})
