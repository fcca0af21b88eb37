// @vitest-environment happy-dom
import './test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { phonePageObject, phoneViewName, type PhonePage } from '@common/bridge'
import { signOnAppUser, signOnByToken, signOnFault } from './app-user'
import { encode } from './encoding'
import { confirmRisk } from './messages'
import { standInPhone } from './phone-page'
import { send } from './request/http'
import { callOperation } from './request/operation'
import { store } from './store'

vi.mock('./messages')
vi.mock('./request/http')
vi.mock('./request/operation')

/**
 * The time is fixed, so equal passwords give equal tokens, which can be compared as text.
 */
const tokenWith = (password: string) => encode(`wufang&${password}&2026/01/01 10:00:00`)
/** The tokens that the server was sent; it takes those with the password of now. */
let used: string[]
let password: string
/**
 * What the app replies when asked for a token; while undefined, it stays silent.
 */
let answer: string | undefined

beforeEach(async () => {
  vi.useFakeTimers()
  window.name = phoneViewName
  vi.stubGlobal('parent', {
    origin: location.origin,
    // Stands in for the app: the answer comes back through the object that the page has put on its
    // window.
    postMessage: () => {
      const page = Reflect.get(window, phonePageObject) as PhonePage
      if (answer !== undefined) page.takeToken(encodeURIComponent(answer))
    },
  })
  standInPhone({ closeNewest: () => false })
  // No session counts as alive unless a test says otherwise, so a token has to be used.
  vi.mocked(callOperation).mockResolvedValue({ bsuc: false })
  vi.mocked(send).mockImplementation(async (_address, _method, { userinfo }) => {
    used.push(String(userinfo))
    const data = userinfo === tokenWith(password) ? { bsuc: true, info: 'flag' } : { bsuc: false, msg: 'no' }
    return { data, status: 200, headers: {} }
  })
  used = []
  password = 'old'
  answer = undefined
  // The module keeps its token and user between tests, so each begins with a sign-on that works.
  // The password changes only afterwards, which makes the kept token outdated, and `used` is
  // emptied so that tests count their own attempts alone.
  await signOnAppUser(tokenWith('old'))
  password = 'new'
  used = []
})

test('after a change of the password all who wait are signed on once, with what the app knows now', async () => {
  answer = tokenWith('new')
  expect(await Promise.all([signOnByToken(), signOnByToken()])).toEqual([true, true])
  expect(used).toEqual([answer])
})

test('where no app answers, the token of the start is tried, and never again after a refusal', async () => {
  for (let tries = 0; tries < 2; tries++) {
    const signedOn = signOnByToken()
    // Nobody answers the page, so its wait ends only when the fake clock runs on.
    await vi.runAllTimersAsync()
    expect(await signedOn).toBe(false)
  }
  // Two rounds, one attempt: the refusal in the first has emptied the kept token, and the second
  // has nothing to send.
  expect(used).toEqual([tokenWith('old')])
})

test('a token is tried again after a fault of the server, which refuses nobody', async () => {
  const fault = { bsuc: false, undecided: true, msg: '服务器处理失败，请稍后再试' }
  vi.mocked(send).mockResolvedValueOnce({ data: fault, status: 200, headers: {} })
  await signOnAppUser(tokenWith('new'))
  expect(signOnFault.value).toEqual({ reason: fault.msg, mayRetry: true })
  // Called without a token, it takes the kept one, which the fault has not cleared.
  await signOnAppUser()
  expect([signOnFault.value, used]).toEqual([undefined, [tokenWith('new')]])
})

test.each([
  ['has signed out', 'info', ''],
  ['is somebody else now', 'username', 'sunyue'],
])('nobody is signed on when the user of the browser %s', async (_, key, value) => {
  // A good token is at hand, so an empty `used` shows that the stored session alone decided.
  answer = tokenWith('new')
  store.set(key, value)
  expect(await signOnByToken()).toBe(false)
  expect(used).toEqual([])
})

// The last two columns are the user who is signed on in the end and how often the reader was
// asked. A session that is over still brings the question; one that was signed out doesn't, nor
// does the app.
test.each([
  ['a link', 'alive', true, 'wufang', 1],
  ['a link', 'alive', false, 'zhangwei', 1],
  ['a link', 'over', false, 'zhangwei', 1],
  ['a link', 'signed out', false, 'wufang', 0],
  ['the app', 'alive', false, 'wufang', 0],
])(
  '%s names another user while the session is %s; the reader agrees: %s',
  async (opener, session, agrees, reader, questions) => {
    if (opener === 'a link') window.name = ''
    vi.mocked(callOperation).mockResolvedValue({ bsuc: session === 'alive', result: {} })
    // Reset, because the calls of earlier rows would otherwise be counted below.
    vi.mocked(confirmRisk).mockReset().mockResolvedValue(agrees)
    store.set('username', 'zhangwei')
    if (session === 'signed out') store.set('info', '')
    await signOnAppUser(tokenWith('new'))
    // A token is sent once when the user changes, and not at all when the reader declines.
    expect([store.get('username'), used.length]).toEqual([reader, Number(reader === 'wufang')])
    expect(confirmRisk).toHaveBeenCalledTimes(questions)
  },
)
