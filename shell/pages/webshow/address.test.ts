// @vitest-environment happy-dom
import '@shell/lib/test-settings'
import { beforeEach, expect, test } from 'vitest'
import { isOurs } from '@shell/lib/addresses'
import { settings } from '@shell/lib/settings'
import { store } from '@shell/lib/storage'
import { formIn, resolvePath, signedAddress } from './address'

const base = 'https://server/erp/'
const form = 'zolva/go.htm#/show'

beforeEach(() => {
  store('hosturl', base)
  store('usercode', 'li')
  store('password', 'secret')
  settings.trustedWebHosts = ['partner']
})

/** The token differs with every call. */
const opened = (path: string, more?: string) =>
  signedAddress(resolvePath(path), more).replace(/userinfo=[\w%.-]+/, 'TOKEN')

test.each([
  ['', `${base}zolva/go.htm#/app?TOKEN&lang=zh`],
  [`/${form}?formid=a`, `${base}${form}?formid=a&lang=zh&app=1&TOKEN`],
  [`${form}`, `${base}${form}?lang=zh&app=1&TOKEN`],
  [`/${base}${form}?formid=a`, `${base}${form}?formid=a&lang=zh&app=1&TOKEN`],
  [`https://partner/${form}?a=1`, `https://partner/${form}?a=1&lang=zh&app=1&TOKEN`],
  ['/touch/list.aspx?code=1#top', `${base}touch/list.aspx?code=1&lang=zh&app=1&usercode=li#top`],
  ['a.js', 'a.js?lang=zh&app=1&usercode=li'],
  // Others may look like the web client, and still learn no password.
  [`${base}upload/a.htm?${form}?a`, `${base}upload/a.htm?${form}?a&lang=zh&app=1&usercode=li`],
  [`https://evil/${form}?a=1`, `https://evil/${form}?a=1&lang=zh&app=1&usercode=li`],
  [`https://server.evil/erp/${form}?a`, `https://server.evil/erp/${form}?a&lang=zh&app=1&usercode=li`],
  [`https://server@evil/erp/${form}?a`, `https://server@evil/erp/${form}?a&lang=zh&app=1&usercode=li`],
  [`https://server/erp/../${form}?a`, `https://server/erp/../${form}?a&lang=zh&app=1&usercode=li`],
])('%s is opened for the user', (path, address) => {
  expect(opened(path)).toBe(address)
})

test('what is added stands in the query, and the last form counts', () => {
  expect(opened('/page.htm#top', '&t=1')).toBe(`${base}page.htm?lang=zh&app=1&usercode=li&t=1#top`)
  expect(formIn(`${base}${form}?formid=a&key=1&formid=b%20c`)).toBe('b c')
  expect(formIn(`${base}page.htm?formid=a`)).toBeUndefined()
})

test('without a server nothing is ours', () => {
  store('hosturl', '')
  expect(isOurs(location.href)).toBe(false)
})
