// @vitest-environment happy-dom
import './test-page'
import { expect, test, vi } from 'vitest'
import { keptFilterKey } from '@common/browser-user'
import { decode, encode } from './encoding'
import { send } from './request/http'
import { checkLogin, checkOnLine, getLoginInfo, signOn, type LoginScreen } from './session'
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
