// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import { configuredFrame, titleStyle } from './configured'

// Blanks run through given() and count as none, so a title of one space leaves the company's name
// without brackets, and a home address of one space gives no home page.
test('an empty record gives a frame without home page and sign-in page', () => {
  const options = configuredFrame({ title: ' ', homeurl: ' ' }, false)
  expect(options.firstTheme()).toBe('blue')
  expect(options.home()).toBeUndefined()
  expect(options.signInPage()).toBe('')
  expect(options.pageTitle('总公司')).toBe('总公司')
  expect(options.hidedb).toBe('0')
})

test('the options follow the record while it is edited', () => {
  const config = { title: '', homeurl: '', hidemywork: 0 }
  const options = configuredFrame(config, false)
  // The record is changed after the options were built from it. The lines below hold because each
  // option reads the record when asked; a copy taken at the start would still give the empty
  // title.
  Object.assign(config, { title: '<b>门户</b>', homeurl: 'a.htm', hidemywork: 1 })
  expect(options.pageTitle('总公司')).toBe('门户(总公司)')
  expect(options.home()?.cpage).toBe('http://server/a.htm')
  expect(options.hidedb).toBe('1')
  // This address takes the record's raw value, here the number 1, while hidedb turns it into '1'
  // or '0' first.
  expect(options.navigationTab().cpage).toBe('zolva/go.htm#/menu?hidedb=1')
  expect(options.passwordPage()).toBe('http://server/sysplat/changepwd.aspx')
})

test.each([
  ['#/show?formid=trip_list', '#/show?formid=trip_list'],
  ['show?formid=trip_list', '#/show?formid=trip_list'],
  ['zolva/go.htm#/show?formid=trip_list', 'http://server/zolva/go.htm#/show?formid=trip_list'],
  ['https://example.com/a', 'https://example.com/a'],
])('the home page %s', (homeurl, address) => {
  expect(configuredFrame({ homeurl }, false).home()?.cpage).toBe(address)
})

// The theme is 'blue2', so a comparison with "dark" picks gray. A closing semicolon has to go,
// since the text is put in brackets. 'theme==' fails to compile and 'theme.missing.name' throws
// when run; both end as an empty style.
test.each([
  ['color:red;font-size:18px', 'color:red;font-size:18px'],
  ['theme=="blue2"?"color:red":"color:gray"', 'color:red'],
  ['theme=="dark"?"color:red":"color:gray";', 'color:gray'],
  ['theme==', ''],
  ['theme.missing.name', ''],
  [undefined, ''],
])('title style %s', (titlestyle, style) => {
  expect(titleStyle({ ...(titlestyle && { titlestyle }) }, 'blue2')).toBe(style)
})
