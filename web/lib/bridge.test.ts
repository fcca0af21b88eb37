// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { appCalls, phoneViewName } from '@common/bridge'
import { bridge, closeAppWin, openAppWin, showFile } from './bridge'
import { isInApp } from './phone-around'
import { isOutermost } from './session-doubt'
import { store } from './store'

// All tests of this file share one window, so an app object or a list of posts left by one test
// would decide where the next test's messages go.
beforeEach(() => {
  delete window.zolvaAppPosts
  delete window.zolvaApp
  localStorage.clear()
})

afterEach(() => {
  // `window.name` is assigned, not stubbed, so `unstubAllGlobals` leaves it alone and it has to be
  // emptied by hand.
  vi.unstubAllGlobals()
  window.name = ''
})

/**
 * Without a post, `String(undefined)` is no valid JSON, so the parse throws instead of returning
 * something that a test could take for a message.
 */
const lastPost = () => JSON.parse(String(window.zolvaAppPosts?.at(-1)?.data))

test('messages reach the phone app as text, and wait in a list where there is none', () => {
  const formpara = { key: '订单', appwindow: true }
  openAppWin('form1', '订单', formpara)
  const message = {
    type: 'zolva_newwin',
    data: { formid: 'form1', title: '订单', formpara },
    call: appCalls.none,
  }
  expect(lastPost()).toEqual(message)

  const postMessage = vi.fn()
  window.zolvaApp = { postMessage }
  closeAppWin()
  expect(JSON.parse(postMessage.mock.lastCall?.[0].data)).toEqual({
    type: 'zolva_close',
    data: {},
    call: appCalls.none,
  })
  // Still the one message from before: once `zolvaApp` exists, the closing message goes to it
  // alone.
  expect(window.zolvaAppPosts).toHaveLength(1)
})

test('a document opens in the phone app and in WeChat, and nowhere else', async () => {
  const address = 'http://server/a.pdf'
  await showFile(address, 'a.pdf')
  // In a plain browser `mobiletype()` is empty and `showFile` takes neither branch. The list is
  // created by the first post, so undefined proves that there was none.
  expect(window.zolvaAppPosts).toBeUndefined()

  const postMessage = vi.fn()
  window.zolvaApp = { postMessage }
  await showFile(address, 'a.pdf')
  const message = { type: '文档', data: address, call: appCalls.openDocument }
  expect(JSON.parse(postMessage.mock.lastCall?.[0].data)).toEqual(message)
  delete window.zolvaApp

  // `mobiletype()` asks for the app before it reads the stored name, so WeChat is found only
  // because `zolvaApp` was deleted above.
  store.set('mobiletype', 'micromessenger')
  const previewFile = vi.fn()
  vi.stubGlobal('wx', { previewFile })
  vi.stubGlobal('fetch', async () => new Response('', { headers: { 'Content-Length': '12' } }))
  await showFile(address, 'a.pdf')
  expect(previewFile).toHaveBeenCalledWith({ url: address, name: 'a.pdf', size: '12' })
  vi.stubGlobal('fetch', async () => new Response('', { status: 404 }))
  // The rejection is a bare string and no Error, hence `toBe` and not `toThrow`.
  await expect(showFile(address, 'a.pdf')).rejects.toBe('获取文件大小失败')
})

test('in a frame of the phone app they reach the app, whoever else stands around the page', () => {
  const postMessage = vi.fn()
  vi.stubGlobal('origin', location.origin)
  // A parent of the page's own origin is not enough: until the window bears the name of the app's
  // view, the post stays in the page.
  vi.stubGlobal('parent', { origin, postMessage })
  expect(isOutermost()).toBe(false)
  bridge.post('a')
  expect(postMessage).not.toHaveBeenCalled()

  window.name = phoneViewName
  bridge.post('b')
  expect(postMessage.mock.calls).toEqual([['b', origin]])
  // The app has a session of its own.
  expect(isOutermost()).toBe(true)

  // Browsers throw like this when a page reads the origin of a window from another site, so the
  // parent cannot be recognised by comparing origins.
  const stranger = Object.defineProperty({ postMessage }, 'origin', {
    get: () => {
      throw new DOMException('Blocked', 'SecurityError')
    },
  })
  vi.stubGlobal('parent', stranger)
  bridge.post('c')
  window.zolvaSettings = { phoneAppOrigins: ['https://phone'] }
  bridge.post('d')
  vi.stubGlobal('location', { ancestorOrigins: ['https://stranger'] })
  bridge.post('e')
  expect(isInApp()).toBe(false)
  // The slice drops 'b'. Of the rest only 'd' arrives: 'c' came before an origin was listed in the
  // settings, and for 'e' the browser names an ancestor that is not in that list.
  expect(postMessage.mock.calls.slice(1)).toEqual([['d', 'https://phone']])
})
