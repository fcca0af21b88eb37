// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { phoneViewName } from '@common/bridge'
import { bMobile, isIOS, mobiletype, screenSize, uploadtype } from './environment'
import { store } from './store'

const desktop = 'Mozilla/5.0 (X11; Linux x86_64) Chrome/140.0'
const iphone = 'Mozilla/5.0 (iPhone; CPU iPhone OS 17_0 like Mac OS X) Mobile/15E148'

/**
 * `userAgent` has only a getter, so it is replaced by a spy on that getter and not by assignment.
 */
const browser = (userAgent: string) => vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(userAgent)

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
})

// The columns are the stored name, the browser, and what `mobiletype` and `uploadtype` make of
// them. With both marks in the browser, Feishu wins because it comes first in `browserMarks`. A
// stored name counts only if `storedNames` has it, so "app" and "other" fall through to the
// browser.
test.each([
  ['', desktop, '', ''],
  ['', iphone + ' MicroMessenger/8.0', 'wx', 'wx'],
  ['', 'DingTalk/7.0 Feishu/7.0', 'fs', ''],
  ['', 'x DingTalk/7.0', 'dd', 'dd'],
  ['micromessenger', desktop, 'wx', 'wx'],
  ['fs', 'x DingTalk/7.0', 'fs', ''],
  // As earlier versions have left it.
  ['app', desktop, '', ''],
  ['other', desktop, '', ''],
])('stored "%s" in the browser %s is "%s" and uploads as "%s"', (stored, userAgent, type, upload) => {
  store.set('mobiletype', stored)
  browser(userAgent)
  expect([mobiletype(), uploadtype()]).toEqual([type, upload])
})

test('what a page in the phone app is told holds for the app alone, and the other way round', () => {
  browser(desktop)
  const keys = ['zolva_lang', 'zolva_theme', 'username']
  const read = () => [mobiletype(), ...keys.map(store.get)]
  const write = (value: string) => keys.forEach((key) => store.set(key, value))
  write('fs')
  vi.stubGlobal('parent', { origin: location.origin })
  // The name together with a parent of the same origin makes `isInApp()` true. Both are needed,
  // and both are undone below before the second reading.
  window.name = phoneViewName
  // Language and theme written outside are not seen in the app, while the user name is common to
  // both.
  expect(read()).toEqual(['app', '', '', 'fs'])
  write('micromessenger')
  window.name = ''
  vi.unstubAllGlobals()
  // The app's writing left 'fs' in language and theme, but replaced the shared user name.
  expect(read()).toEqual(['', 'fs', 'fs', 'micromessenger'])
})

test('the platform that an address names is around its tab alone', () => {
  browser(desktop)
  store.set('mobiletype', 'micromessenger')
  expect(mobiletype()).toBe('wx')
  // Another tab has this in common with the first.
  sessionStorage.clear()
  // Only `sessionStorage` was emptied, so whatever `localStorage` still holds does not bring the
  // platform back, and the desktop browser names none.
  expect(mobiletype()).toBe('')
})

// There are three answers: a desktop browser gives undefined, not false, so callers can tell it
// from Android.
test.each([
  [iphone, true],
  ['Mozilla/5.0 (Linux; Android 14)', false],
  [desktop, undefined],
])('%s: iOS %s', (userAgent, answer) => {
  browser(userAgent)
  expect(isIOS()).toBe(answer)
})

// Each pair of widths lies on either side of a limit. The mobile layout ends where 'sm' does: 991
// is still mobile, 992 is not.
test.each([
  [767, 'xs', true],
  [768, 'sm', true],
  [991, 'sm', true],
  [992, 'lg', false],
  [1199, 'lg', false],
  [1200, 'xl', false],
])('a page %i pixels wide is "%s", mobile: %s', (width, size, mobile) => {
  vi.spyOn(document.documentElement, 'clientWidth', 'get').mockReturnValue(width)
  expect([screenSize(), bMobile()]).toEqual([size, mobile])
})
