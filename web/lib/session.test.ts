// @vitest-environment happy-dom
import './test-page'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { keptFilterKey } from '@common/browser-user'
import { decode, encode } from './encoding'
import { send } from './request/http'
import { checkLogin, checkOnLine, followUserStamp, getLoginInfo, signOn, type LoginScreen } from './session'
import { store } from './store'

vi.mock('./request/http')

const answer = (data: object) => vi.mocked(send).mockResolvedValueOnce({ data, status: 200, headers: {} })

test('a sign-on keeps the session, a refused one leaves the old session alone', async () => {
  answer({ bsuc: true, info: 'flag' })
  expect(await signOn('zhang', 'secret')).toEqual({ bsuc: true, info: 'flag' })
  const [address, , fields] = vi.mocked(send).mock.lastCall ?? []
  expect(address).toBe('http://server/sysplat/dataget/data.ashx?type=sysrun_applogin')
  expect(decode(fields?.userinfo).split('&')).toEqual(['zhang', encode('secret'), ''])
  expect(store.get('date')).toMatch(/^\d{4}\/\d\d\/\d\d$/)

  answer({ bsuc: false, msg: '密码错误' })
  expect(await signOn('li', 'x')).toEqual({ bsuc: false, msg: '密码错误' })
  expect([store.get('username'), store.get('info')]).toEqual(['zhang', 'flag'])

  answer({ bsuc: 1, info: 'app' })
  await checkOnLine(encodeURIComponent(encode('wang&pwd&2026/01/01 10:00:00')))
  expect([store.get('username'), store.get('info')]).toEqual(['wang', 'app'])
})

test('what the browser kept for one user is gone for the next, also without a sign-out', async () => {
  const kept = [keptFilterKey('quick', 'zhang', 'orders', 'table'), 'mobilemenu', '12&n1']
  const signOnAs = async (user: string) => {
    answer({ bsuc: true, info: 'flag' })
    await signOn(user, 'secret')
    return [...kept, 'zolva_theme'].filter((key) => store.get(key))
  }
  await signOnAs('zhang')
  for (const key of [...kept, 'zolva_theme', 'advfilter_table']) store.set(key, 'set')
  expect(await signOnAs('zhang')).toEqual([...kept, 'zolva_theme'])
  // Of an earlier version, which knew no form.
  expect(store.get('advfilter_table')).toBe('')
  expect(await signOnAs('li')).toEqual(['zolva_theme'])
})

test('the user record is filled while the session lives', async () => {
  const screen: LoginScreen = { loginInfo: {} }
  answer({ bsuc: false, result: { sysdate: '2026-03-05' } })
  expect(await getLoginInfo(screen)).toBe(false)
  expect(screen.loginInfo).toEqual({ curDate: '2026/03/05' })

  const result = {
    opercode: 'zhang',
    sysdate: null,
    logindate: '2026-03-01 08-00',
    storetype: 'local',
    lang: 'clang1',
  }
  answer({ bsuc: true, result })
  expect(await getLoginInfo(screen)).toBe(true)
  expect(screen).toMatchObject({
    storetype: 'local',
    loginInfo: { loginCode: 'zhang', loginDate: '2026/03/01 08-00', depName: '' },
  })
  expect(store.get('zolva_lang')).toBe('clang1')
  answer({ bsuc: false })
  expect(await checkLogin()).toBe(false)
})

describe("an open page follows the company's day", () => {
  const day = (date: string, more: object = {}) => {
    const [year, month, day] = date.split('-')
    const dates = { sysdate: date, logindate: date, loginyear: year, loginmonth: month, year, month, day }
    return { bsuc: true, result: { opercode: 'zhang', ...dates, ...more } }
  }
  const screen: LoginScreen = { loginInfo: {} }
  const begin = async (first: object) => {
    vi.mocked(send).mockReset()
    answer(first)
    await getLoginInfo(screen)
  }
  const newYear = {
    curDate: '2027/01/01',
    loginDate: '2027/01/01',
    year: '2027',
    loginMonth: '01',
    day: '01',
  }

  beforeEach(() => {
    vi.useFakeTimers()
    vi.spyOn(console, 'warn').mockReturnValue()
  })
  afterEach(() => {
    vi.clearAllTimers()
    vi.useRealTimers()
  })

  test('from the moment it ends, and on the days after', async () => {
    await begin(day('2026-12-31', { logindate: '2026-12-24', dayleft: '60' }))
    answer(day('2027-01-01', { dayleft: '86400' }))
    await vi.advanceTimersByTimeAsync(59_000)
    expect(screen.loginInfo).toMatchObject({ curDate: '2026/12/31', loginDate: '2026/12/24' })
    await vi.advanceTimersByTimeAsync(1000)
    expect(screen.loginInfo).toMatchObject(newYear)
    expect(decode(vi.mocked(send).mock.lastCall?.[2]?.sys_auto)).toBe('1')

    answer(day('2027-01-02', { dayleft: '86400' }))
    await vi.advanceTimersByTimeAsync(86_400_000)
    expect(screen.loginInfo.curDate).toBe('2027/01/02')
    expect(send).toHaveBeenCalledTimes(3)
  })

  test('after the machine has slept, and as soon as the server can be reached', async () => {
    await begin(day('2026-12-31', { dayleft: '20000' }))
    // The clock has gone on, the timers haven't.
    vi.setSystemTime(Date.now() + 15 * 3_600_000)
    vi.mocked(send).mockRejectedValueOnce(new Error('lost'))
    await vi.advanceTimersByTimeAsync(5000)
    expect([vi.mocked(send).mock.calls.length, screen.loginInfo.curDate]).toEqual([2, '2026/12/31'])
    answer(day('2027-01-01', { dayleft: '50000' }))
    await vi.advanceTimersByTimeAsync(30_000)
    expect(screen.loginInfo).toMatchObject(newYear)
  })

  test('and the date with which its own user signs in beside it', async () => {
    await begin(day('2026-12-31'))
    const signInBeside = async (opercode: string, logindate: string) => {
      answer(day('2026-12-31', { opercode, logindate }))
      window.dispatchEvent(new StorageEvent('storage', { key: 'date', newValue: logindate }))
      await vi.advanceTimersByTimeAsync(0)
      return screen.loginInfo.loginDate
    }
    expect(await signInBeside('zhang', '2026-11-30')).toBe('2026/11/30')
    expect(await signInBeside('wang', '2026-10-31')).toBe('2026/11/30')
  })

  test('and where its user works, and what they are called, which forms for strangers never ask', async () => {
    await begin(day('2026-12-31', { depname: 'Stock' }))
    const stranger: LoginScreen = { loginInfo: {} }
    answer({ bsuc: false, result: { sysdate: '2026-12-31' } })
    await getLoginInfo(stranger)
    answer(day('2026-12-31', { depname: 'Office', opername: 'Fay' }))
    followUserStamp('after a start')
    await vi.advanceTimersByTimeAsync(0)
    followUserStamp('after a start')
    expect(screen.loginInfo).toMatchObject({ depName: 'Office', loginName: 'Fay' })
    expect(stranger.loginInfo.loginCode).toBeUndefined()
    answer(day('2026-12-31', { depname: 'Board' }))
    window.dispatchEvent(new StorageEvent('storage', { key: 'zolva_userstamp', newValue: 'next' }))
    await vi.advanceTimersByTimeAsync(0)
    expect(screen.loginInfo.depName).toBe('Board')
  })

  test('but asks no server that does not tell when it ends', async () => {
    await begin(day('2026-12-31'))
    await vi.advanceTimersByTimeAsync(3 * 86_400_000)
    expect(send).toHaveBeenCalledOnce()
  })
})
