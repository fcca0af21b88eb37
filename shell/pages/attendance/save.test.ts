// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { device } from '@shell/device'
import { store } from '@shell/lib/storage'
import { byDay } from './history'
import { saveCheckIn, type CheckIn } from './save'

// With the text unchanged, nothing here depends on how it is encoded.
vi.mock('@shell/lib/encoding', () => ({ encode: (text: string) => text }))
vi.spyOn(console, 'warn').mockReturnValue()

test('a save signs in again, and one that broke off goes on where it was', async () => {
  store('usercode', 'sunyue')
  store('password', 'secret')
  const sent: string[] = []
  let lost = 'two.jpg'
  // A lost name throws before it is noted, so `sent` lists in order just the requests and photos
  // that got through.
  const reach = (name: string) => {
    if (name === lost) throw new Error('offline')
    sent.push(name)
  }
  vi.spyOn(device.net, 'request').mockImplementation(async (_method, url) => {
    reach(url.replace(/.*sysrun_/, ''))
    return { status: 200, body: '{"bsuc":true}' }
  })
  vi.spyOn(device.files, 'upload').mockImplementation(async (_url, path) => {
    reach(path)
    return '{"bsuc":true}'
  })
  const uploaded = new Set<string>()
  const save = () => saveCheckIn({ fileguid: 'g' } as CheckIn, ['one.jpg', 'two.jpg'], uploaded)
  await expect(save()).rejects.toThrow('无法连接服务器')
  lost = 'savecheck'
  await expect(save()).rejects.toThrow('无法连接服务器')
  lost = ''
  await save()
  expect(sent.join(' ')).toBe(
    'login verifycheck one.jpg login verifycheck two.jpg login verifycheck savecheck',
  )
})

test('check-ins by day, the oldest first, with their photos', () => {
  const row = (id: string, ddate: string) => ({ id, ddate, caddr: '', cmsg: '' })
  // The later day comes first here, and within 5 March the later check-in, so sorted days can be
  // told from the untouched order of the rows in a day.
  const rows = [
    row('3', '2026-03-06 08:00:00'),
    row('1', '2026-03-05 08:00:00'),
    row('2', '2026-03-05 07:00:00'),
  ]
  // Check-in "1" has two photos, which keep their order. "12" belongs to no row, and "broken" has
  // no path.
  const days = byDay(rows, ['1:a.jpg', '12:b.jpg', 'broken', '1:c.jpg'])
  expect(days.map(({ date, checks }) => [date, ...checks.map(({ id }) => id)])).toEqual([
    ['2026/03/05', '1', '2'],
    ['2026/03/06', '3'],
  ])
  expect(days[0]?.checks[0]?.photos).toEqual(
    ['a.jpg', 'c.jpg'].map((name) => `sysplat/dataget/files/${name}`),
  )
})
