// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { device } from '@shell/device'
import { playNotice } from '@shell/device/browser/played/notices'
import { badges, startPages, switchTab, topPage } from '@shell/kit/pages/stack'
import { events } from '@shell/lib/events'
import { beginSession, endSession } from '@shell/lib/sign-in'
import { stored, store } from '@shell/lib/storage'
import { followApp } from './lifecycle'
import { pageTable, tabTable } from './page-table'

vi.hoisted(() => (location.hash = '#test'))

const work = 'pages/mywork/index'
const request = vi.spyOn(device.net, 'request')
vi.mock('@shell/lib/toast', () => ({ toast: { note: vi.fn() } }))
vi.mock('@shell/lib/store', () => ({ clearTable: vi.fn() }))
vi.mock('@shell/lib/encoding', () => ({ encode: String }))

const sent = () => request.mock.calls.map(([, url]) => url.replace(/.*=/, ''))
const answer = (body: unknown) => request.mockResolvedValue({ status: 200, body: JSON.stringify(body) })

startPages(pageTable, tabTable, 'pages/home')
answer({ bsuc: 1 })
followApp()
beforeEach(() => request.mockClear())

test('the work tab shows how many notices wait, for whoever is signed in', async () => {
  events.emit('refreshremind')
  expect(sent()).toEqual([])
  store('session', 's1')
  beginSession('li', 'secret', true)
  for (const [reply, badge] of [
    [{ bsuc: 1, result: { notecount: 5 } }, '5'],
    [{ bsuc: 0 }, '5'],
    [{ bsuc: 1, result: { notecount: '0' } }, undefined],
  ] as const) {
    answer(reply)
    events.emit('refreshremind')
    await vi.waitFor(() => expect(badges[work]).toBe(badge))
  }
})

test('a tapped notice leads to its tab, or to the sign-in page', async () => {
  const isAt = (path: string) => vi.waitFor(() => expect(topPage.value?.path).toBe(path))
  store('usercode', 'li')
  playNotice('tap', { title: '知会提醒' })
  await isAt(work)
  playNotice('tap', { title: '别的' })
  await isAt('pages/index/message')
  await endSession()
  playNotice('tap', { title: '知会提醒' })
  const signIn = topPage.value
  expect(signIn?.path).toBe('pages/home')
  // What is typed there stays.
  playNotice('receipt', { title: '知会提醒' })
  expect(topPage.value).toBe(signIn)
  expect(sent()).toEqual(Array(4).fill('sysrun_saveappmsg'))
})

test('a tapped notice leaves a page with unsaved data when the user agrees', async () => {
  store('usercode', 'li')
  switchTab(work)
  const mayLeave = vi.fn(() => false)
  topPage.value?.handlers.leave.push(mayLeave)
  playNotice('tap', { title: '别的' })
  await vi.waitFor(() => expect(mayLeave).toHaveBeenCalled())
  await new Promise(setImmediate)
  expect(topPage.value?.path).toBe(work)
  mayLeave.mockReturnValue(true)
  playNotice('tap', { title: '别的' })
  await vi.waitFor(() => expect(topPage.value?.path).toBe('pages/index/message'))
})

test('one browser has one user: a page ends when another one signs him out, or somebody else in', async () => {
  const hear = () => dispatchEvent(new Event('storage'))
  store('session', 's1')
  beginSession('li', 'secret', false)
  switchTab(work)
  store('usercode', 'wang')
  hear()
  expect(topPage.value?.path).toBe(work)
  device.storage.user.set('wang', 's2', '2026/03/05')
  hear()
  expect(topPage.value?.path).toBe('pages/home')
  expect([stored('usercode'), stored('password')]).toEqual(['wang', ''])
})
