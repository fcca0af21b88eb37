// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { appCalls } from '@common/bridge'
import { closeAppWin, openAppWin, showFile } from './bridge'
import { store } from './store'

beforeEach(() => {
  delete window.zolvaAppPosts
  delete window.zolvaApp
  localStorage.clear()
})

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
  expect(window.zolvaAppPosts).toHaveLength(1)
})

test('a document opens in the phone app and in WeChat, and nowhere else', async () => {
  const address = 'http://server/a.pdf'
  await showFile(address, 'a.pdf')
  expect(window.zolvaAppPosts).toBeUndefined()

  store.set('mobiletype', 'app')
  await showFile(address, 'a.pdf')
  expect(lastPost()).toEqual({ type: '文档', data: address, call: appCalls.openDocument })

  store.set('mobiletype', 'micromessenger')
  const previewFile = vi.fn()
  vi.stubGlobal('wx', { previewFile })
  vi.stubGlobal('fetch', async () => new Response('', { headers: { 'Content-Length': '12' } }))
  await showFile(address, 'a.pdf')
  expect(previewFile).toHaveBeenCalledWith({ url: address, name: 'a.pdf', size: '12' })
  vi.stubGlobal('fetch', async () => new Response('', { status: 404 }))
  await expect(showFile(address, 'a.pdf')).rejects.toBe('获取文件大小失败')
})
