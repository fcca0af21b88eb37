// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { alertBox, toast } from '../messages'
import { callOperation } from '../request/operation'
import { store } from '../store'
import { ddconfig, jsconfig, mobile } from '.'
import type { DingTalkPage } from './dingtalk'

vi.mock('../messages')
// Only callOperation is replaced; the rest of the module stays real for the code that imports it.
vi.mock('../request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

/**
 * The path contains "zolva", so clientAddress adds "zolva/go.htm" to the base address. The
 * DingTalk test expects exactly this address in its request.
 */
const page = 'http://localhost:3000/zolva/go.htm'
const signature = { agentId: 'a1', corpId: 'c1', timeStamp: '1', nonceStr: 'n', signature: 's' }
const accept = (result: unknown) => ({ bsuc: true, result })
const refuse = (text: string) => ({ bsuc: false, msg: text })

/** What the platform server answers; a missing operation is a lost connection. */
let replies: Record<string, unknown>
const browser = vi.spyOn(navigator, 'userAgent', 'get')
/**
 * Keeps the test page in place when sign-on leaves for WeChat, and records the address it would
 * have gone to.
 */
const leave = vi.spyOn(location, 'assign').mockReturnValue()

// mobile() hands out one record for all tests, so its ids and flags are put back here. The
// variables usedCode and strangersCode in sign-on.ts are not reset and carry over from one test to
// the next.
beforeEach(() => {
  vi.clearAllMocks()
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'info').mockReturnValue()
  localStorage.clear()
  sessionStorage.clear()
  browser.mockReturnValue('')
  window.clientType = 'framework'
  Object.assign(mobile(), {
    wxcorpid: '',
    ddcorpid: '',
    appid: '',
    openid: '',
    wxready: false,
    ddready: false,
  })
  history.replaceState(null, '', page)
  // By default the user is not signed in, and the company has ids for WeChat and DingTalk but none
  // for an official account. Tests replace or delete single entries.
  replies = {
    sysrun_getcorpid: accept({ wxcorpid: 'wx1', ddcorpid: 'dd1', appid: '' }),
    sysrun_logininfo: refuse('未登录'),
    sysrun_getwxinfo: accept(signature),
    sysrun_jsconfig: accept(signature),
  }
  // A deleted entry throws, while an entry made by refuse is an answer. Sign-on in WeChat tells
  // the two apart: only a refusal can make it ask for a new code.
  vi.mocked(callOperation).mockImplementation(async (name) => {
    if (!(name in replies)) throw new Error('lost')
    return replies[name] as never
  })
})

const requests = (operation: string) =>
  vi.mocked(callOperation).mock.calls.flatMap(([name, params]) => (name === operation ? [params] : []))

test('outside the platforms only the company ids are fetched, once', async () => {
  expect([await ddconfig(), await ddconfig()]).toEqual([1, 1])
  expect(callOperation).toHaveBeenCalledOnce()
  // Without this id the server is asked again. The deleted reply makes that fail, so sign-on ends
  // with undefined instead of 1.
  mobile().ddcorpid = ''
  delete replies.sysrun_getcorpid
  expect(await ddconfig()).toBeUndefined()
  expect(alertBox).toHaveBeenCalledWith('获取corpid错误:lost')
})

test('WeChat is asked for its user, who then signs on with the code in the address', async () => {
  store.set('mobiletype', 'micromessenger')
  history.replaceState(null, '', `${page}#/show?formid=1`)
  expect(await ddconfig()).toBe(2)
  // Reading the address back through URL shows that redirect_uri was encoded as a whole. Otherwise
  // the "#" of the page would have cut off the parameters behind it.
  const asked = new URL(String(leave.mock.lastCall?.[0]))
  expect(Object.fromEntries(asked.searchParams)).toEqual({
    appid: 'wx1',
    redirect_uri: `${page}#/show?formid=1`,
    response_type: 'code',
    scope: 'snsapi_base',
    state: 'STATE',
  })
  expect(asked.hash).toBe('#wechat_redirect')

  history.replaceState(null, '', `${page}?code=C1&state=STATE#/show?formid=1`)
  expect(await ddconfig()).toBe(1)
  // The signed address ends before the fragment, so "#/show?formid=1" is missing from it.
  const url = `${page}?code=C1&state=STATE`
  expect(requests('sysrun_getwxinfo')).toEqual([{ url, mtype: 'wx', code: 'C1', agentid: '', fw: '0' }])

  // Whoever is signed in already sends an empty code, although C1 still stands in the address. A
  // refusal then only shows a message: without a code there is no second trip to WeChat, and the
  // page goes on with 1.
  replies.sysrun_logininfo = accept({ opercode: 'u1' })
  await ddconfig()
  expect(requests('sysrun_getwxinfo').at(-1)).toMatchObject({ code: '' })
  replies.sysrun_getwxinfo = refuse('签名失败')
  expect(await ddconfig()).toBe(1)
  expect(toast.failure).toHaveBeenCalledWith('签名失败')
  expect(leave).toHaveBeenCalledOnce()
})

test('a page of WeChat that is opened again after the session asks for a new code', async () => {
  store.set('mobiletype', 'micromessenger')
  history.replaceState(null, '', `${page}?code=C2&state=STATE#/mywork`)
  // On the second call C2 is in the store, but it also equals usedCode, so this page may go on
  // using it.
  expect([await ddconfig(), await ddconfig()]).toEqual([1, 1])
  // Used by the page as it was opened yesterday.
  store.set('wxcode', 'C3')
  history.replaceState(null, '', `${page}?code=C3&state=STATE#/mywork`)
  // C3 equals the stored code but not usedCode, which is still C2. The page therefore leaves
  // without sending it to the server.
  expect(await ddconfig()).toBe(2)
  const asked = new URL(String(leave.mock.lastCall?.[0]))
  // Both code and state are taken out of the return address, or the spent code would come back
  // beside the new one.
  expect(asked.searchParams.get('redirect_uri')).toBe(`${page}#/mywork`)
})

test('a code that has counted before, as in an address passed on, is followed by one new code', async () => {
  store.set('mobiletype', 'micromessenger')
  history.replaceState(null, '', `${page}?code=C5&state=STATE#/show?formid=1`)
  delete replies.sysrun_getwxinfo
  // A lost connection is no refusal, so C5 is not given up and the page stays.
  expect(await ddconfig(), 'without a connection').toBe(1)
  replies.sysrun_getwxinfo = refuse('微信授权已失效，请重新打开页面')
  expect(await ddconfig()).toBe(2)
  history.replaceState(null, '', `${page}?code=C6&state=STATE#/show?formid=1`)
  // The trip to WeChat has set wxasked, which marks C6 as a fresh code. Its refusal ends in a
  // message, so the browser can't go back and forth without end.
  expect(await ddconfig(), 'the new one is refused too').toBe(1)
  expect(leave).toHaveBeenCalledOnce()
})

test('a stranger goes on to other forms in the same page of WeChat, though their code counts once', async () => {
  store.set('mobiletype', 'micromessenger')
  history.replaceState(null, '', `${page}?code=C4&state=STATE#/show?formid=1`)
  replies.sysrun_getwxinfo = accept({ tologin: '1', openid: 'o4' })
  expect(await ddconfig()).toBe(3)
  replies.sysrun_getwxinfo = refuse('微信授权已失效，请重新打开页面')
  // C4 is now strangersCode, so the answer is 3 before sysrun_getwxinfo is asked, and the refusal
  // prepared above is never met.
  expect(await ddconfig()).toBe(3)
  expect(toast.failure).not.toHaveBeenCalled()
})

test('an official account needs its own id and may bring users who are not bound yet', async () => {
  store.set('mobiletype', 'micromessenger')
  history.replaceState(null, '', `${page}?code=C1#/show?fw=1`)
  // The company's appid is empty by default, so sign-on stops before it stores C1. The same code
  // can still be used below.
  expect(await ddconfig()).toBeUndefined()
  expect(toast.failure).toHaveBeenCalledWith('微信公众号AppID未设定')

  mobile().appid = 'gzh1'
  replies.sysrun_getwxinfo = accept({ tologin: '1', openid: 'o1' })
  expect(await ddconfig()).toBe(3)
  expect([mobile().openid, mobile().wxfw, store.get('wxfw')]).toEqual(['o1', '1', '1'])
  expect(requests('sysrun_getwxinfo').at(-1)).toMatchObject({ fw: '1' })
})

test('DingTalk gives a code, and its calls are configured with the signature', async () => {
  browser.mockReturnValue('DingTalk')
  const config = vi.fn()
  const permission: DingTalkPage['runtime']['permission'] = {
    // Puts the company id into the code, so that the request below proves that dd1 from the server
    // has reached DingTalk.
    requestAuthCode: ({ corpId, onSuccess }) => onSuccess({ code: 'code of ' + corpId }),
  }
  const dd = { ready: (then: () => void) => then(), error: vi.fn(), config, runtime: { permission } }
  vi.stubGlobal('dd', dd)
  expect(await ddconfig('a1')).toBe(1)
  expect(requests('sysrun_getwxinfo')).toEqual([
    { url: page, mtype: 'dd', code: 'code of dd1', agentid: 'a1' },
  ])
  expect(config).toHaveBeenCalledWith(expect.objectContaining(signature))
  dd.error.mock.lastCall?.[0]({ code: 7 })
  expect(toast.note).toHaveBeenLastCalledWith('dd error: {"code":7}')

  config.mockClear()
  // The stubbed dd holds this same object, so the change reaches the next sign-on. Without a code
  // no signature is fetched, and config must not run.
  permission.requestAuthCode = ({ onFail }) => onFail('no')
  expect(await ddconfig('a1')).toBeUndefined()
  expect(toast.warning).toHaveBeenLastCalledWith('获取code失败')
  expect(config).not.toHaveBeenCalled()
})

test('WeChat calls are configured on phones only', async () => {
  store.set('mobiletype', 'micromessenger')
  vi.stubGlobal('wx', { config: vi.fn(), error: vi.fn(), ready: (then: () => void) => then() })
  // At a width of 1200 the page doesn't count as a phone, and jsconfig returns before any request.
  // At 400 it goes on.
  const width = vi.spyOn(document.documentElement, 'clientWidth', 'get').mockReturnValue(1200)
  await jsconfig()
  expect(callOperation).not.toHaveBeenCalled()
  width.mockReturnValue(400)
  await jsconfig()
  expect(window.wx?.config).toHaveBeenCalledWith(expect.objectContaining({ appId: 'c1', timestamp: '1' }))
  expect(mobile().wxready).toBe(true)
})
