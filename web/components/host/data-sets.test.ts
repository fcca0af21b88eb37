// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import type { OpReply } from '@common/reply'
import { alertBox, toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { createHost } from './create-host'
import { dataSets } from './data-sets'
import type { FormHost, Row } from './host'
import { builders } from './load/data-sets'
import { fakeHost, showNext } from './testing'

// Vitest hoists this above the imports, so the loaders get automatic spies for `toast` and
// `alertBox`, and the tests can read what the user would have been told.
vi.mock('@/lib/messages')
vi.mock('@/lib/request/operation')

// Spies live as long as the module. Without clearing, checks like `toHaveBeenCalledOnce` would
// count the calls of earlier tests too.
beforeEach(() => {
  vi.clearAllMocks()
  // The loaders log failures to the console as well as telling the user; here that would only be
  // noise.
  vi.spyOn(console, 'error').mockReturnValue()
})

const makeHost = (members: Partial<FormHost> = {}) =>
  fakeHost([], { formid: 'f1', gridControls: [], ...members })
/**
 * Queues one reply. Replies are used up in the order of the calls, so each has to be queued before
 * the load that should receive it.
 */
const answer = (reply: OpReply) => vi.mocked(callOperation).mockResolvedValueOnce(reply)

test('macros are replaced in their order, each once', () => {
  const host = makeHost()
  Object.assign(host.loginInfo, { loginDate: '2024/05/01', curDate: '2024/05/02', loginName: '$& 张' })
  expect(host.transLateValue('@@date @@date @@curdate @@maker@@ip')).toBe(
    '2024/05/01 @@date 2024/05/02 $& 张',
  )
  // Falsy values come back untouched, so 0 stays a number, while 7 passes through `String` and
  // becomes '7'.
  expect([0, 7, '', null, ' '].map((value) => host.transLateValue(value))).toEqual([0, '7', '', null, ' '])
})

test('user-defined rows go to their callers, and the parameters are remembered', async () => {
  const host = makeHost()
  const onData = vi.fn()
  answer({ bsuc: true, result: [{ id: 1 }] })
  void host.loadUserDefData('ds1', { a: 1 }, onData)
  await vi.waitFor(() => expect(onData).toHaveBeenCalledWith([{ id: 1 }]))
  expect(host.remotedata.ds1).toEqual([{ id: 1 }])

  answer({ bsuc: false, msg: '不行' })
  // Without parameters the load repeats the last ones, which is why `{"a":1}` is sent again below.
  void host.loadUserDefData('ds1', undefined, onData)
  await vi.waitFor(() => expect(alertBox).toHaveBeenCalledWith('不行'))
  expect(callOperation).toHaveBeenLastCalledWith('sysrun_userdefdata', {
    formid: 'f1',
    dscode: 'ds1',
    params: '{"a":1}',
  })
  vi.mocked(callOperation).mockRejectedValueOnce(new Error('lost'))
  void host.loadUserDefData('ds1')
  await vi.waitFor(() => expect(toast.warning).toHaveBeenCalledWith('lost'))
  // Still the one call from the first answer: a refused question doesn't call back with rows.
  expect(onData).toHaveBeenCalledOnce()
})

test('the first row of master data fills the record, unless the question has changed', async () => {
  const host = makeHost()
  const onData = vi.fn()
  let answerOld: (reply: OpReply) => void = vi.fn()
  // Holds back the first reply until `answerOld` is called, so that the second question is
  // answered before it.
  vi.mocked(callOperation).mockReturnValueOnce(new Promise((resolve) => (answerOld = resolve)))
  void host.loadMasterData('m', { k: 'same' }, onData)
  answer({ bsuc: true, result: [{ cname: 'new' }, { cname: 'second' }] })
  void host.loadMasterData('m', undefined, onData)
  await vi.waitFor(() => expect(onData).toHaveBeenCalledOnce())
  answerOld({ bsuc: true, result: [{ cname: 'old' }] })
  // The older caller is still called back, but its row no longer reaches the record.
  await vi.waitFor(() => expect(onData).toHaveBeenCalledTimes(2))
  expect(host.data.cname).toBe('new')
})

// Each case gives what is shown when the question is asked, what changes before the answer, and
// what the record holds afterwards. The answer is always weight 3 and qty 2. In the last case
// weight goes from 45 to 3, because nobody touched it after the question, while the entered qty 9
// stands.
test.each<[string, Row, Row, Row]>([
  ['a stored record comes meanwhile', {}, { keyid: '7', weight: 45 }, { weight: 45, qty: '' }],
  ['somebody types into a new record', {}, { weight: 77 }, { weight: 77, qty: 2 }],
  ['a stored record is shown', { keyid: '7', weight: 45 }, {}, { weight: 45, qty: '' }],
  [
    'a script asks while it is changed',
    { keyid: '7', weight: 45, vostate: 'edit' },
    { qty: 9 },
    { weight: 3, qty: 9 },
  ],
])('late master data, when %s', async (_, { vostate = 'browse', ...shown }, entered, expected) => {
  const number = { title: '', type: 'string', dbtype: 'number' }
  const host = makeHost({
    voucherinfo: { voucherno: 'box', bodys: [], autocode: false },
    headitems: { weight: { field: 'weight', ...number }, qty: { field: 'qty', ...number } },
  })
  Object.assign(host, { vostate })
  Object.assign(host.data, { weight: '', qty: '', ...shown })
  answer({ bsuc: true, result: [{ weight: 3, qty: 2, other: 'beside' }] })
  // Not awaited yet: `masterTaker` notes the state of the record at the call, so the changes below
  // fall between question and answer.
  const loading = host.loadMasterData('m')
  if ('keyid' in entered) showNext(host)
  Object.assign(host.data, entered)
  await loading
  // `other` is no head field, so it is put beside the record in every case, even where a stored
  // record keeps its own values.
  expect(host.data).toMatchObject({ ...expected, other: 'beside' })
})

test('a script data set keeps its data when the script gives none', async () => {
  const host = makeHost({ script_s1: (para) => Promise.resolve(para) })
  const onData = vi.fn()
  await host.loadScriptData('s1', { a: 1 }, onData)
  expect(onData).toHaveBeenCalledWith({ a: 1 })
  // A script that returns undefined may have stored its data itself, so the rows of the load
  // before must stay.
  host.script_s1 = () => undefined
  await host.loadScriptData('s1')
  expect(host.remotedata.s1).toEqual({ a: 1 })
  await host.loadScriptData('none')
  expect(toast.warning).toHaveBeenCalledWith('javascript函数请求定义不存在')
})

test('a table is loaded as soon as the script has given the page that it asks for', async () => {
  const table = { type: 'table', datasource: 's1', pagetype: 'remote', pagesize: 2 }
  const host = makeHost({ gridControls: [table] as never })
  const script = vi.fn(async () => [{ id: 1, zolva_totalcount: 5 }, { id: 2 }])
  host.script_s1 = script
  await host.loadScriptData('s1', { a: 1 })
  // The first run has the caller's parameters alone; the second adds the window of the table,
  // whose limit 2 is its `pagesize`.
  expect(script.mock.calls).toEqual([[{ a: 1 }], [{ a: 1, start: 0, limit: 2 }]])
  expect(host.dataRules.underWay?.size).toBe(0)
})

test('a form has no rows of a former filter after the script for the next one has failed', async () => {
  const host = makeHost()
  // Fails only when a city is given, so the same script first loads a row and then throws.
  const Script = 'if (para.city) throw new Error("lost"); return [{ id: 1 }]'
  builders.script(host, { DataType: 'script', DsCode: 's1', Script })
  await host.loadScriptData('s1')
  expect(host.remotedata.s1).toEqual([{ id: 1 }])
  await host.loadScriptData('s1', { city: 'a' })
  // If the former row stayed, it would pass for a result of the city filter.
  expect(host.remotedata.s1).toEqual([])
  expect(toast.warning).toHaveBeenCalledOnce()
})

test('a script data set that failed is well again when its script has run through, with data or without', async () => {
  const host = createHost({ common: { dataSets: dataSets({ showsFaults: true }) }, features: [] })
  // The set is made once with the host, so this reference shows the faults of both loads.
  const { faults } = host.dataRules
  host.script_s1 = () => Promise.reject(new Error('lost'))
  await host.loadScriptData('s1')
  expect([...(faults ?? [])]).toEqual(['s1'])
  host.script_s1 = () => undefined
  await host.loadScriptData('s1')
  expect(faults?.size).toBe(0)
})

test.each(['loadUserDefData', 'loadMasterData', 'loadScriptData'] as const)(
  'after the answer to a newer question only a script that waits for it hears that an older one of %s has failed',
  async (load) => {
    const host = makeHost({
      async script_d() {
        // `loadScriptData` knows a failure only by a throw or a rejection, so the script has to
        // turn a refusal into one.
        const { bsuc, result } = (await callOperation('sysrun_date')) as OpReply
        return bsuc ? result : Promise.reject(new Error('refused'))
      },
    })
    // A lost call and a refusal are told in different ways, so both spies are counted together.
    const told = () => [toast.warning, alertBox].flatMap((message) => vi.mocked(message).mock.calls)
    // The calls aren't cleared between the rounds: the 2 of the second round holds only because
    // the first has told nothing.
    for (const [onData, count] of [[undefined, 0] as const, [vi.fn(), 2] as const]) {
      let fail = () => {}
      const later = new Promise<void>((done) => (fail = done))
      // Both older questions wait for `fail`, one to be lost and one to be refused, while the
      // newer one is answered at once.
      vi.mocked(callOperation)
        .mockImplementationOnce(() => later.then(() => Promise.reject(new Error('lost'))))
        .mockImplementationOnce(() => later.then(() => ({ bsuc: false, msg: 'refused' })))
      const failing = ['a', 'b'].map((city) => host[load]('d', { city }, onData))
      answer({ bsuc: true, result: [{ id: 1 }] })
      await host[load]('d', { city: 'c' })
      fail()
      await Promise.all(failing)
      expect(told()).toHaveLength(count)
      // The newer answer is good, so a late failure must not mark the data set as faulty, whether
      // it was told or not.
      expect(host.dataRules.faults?.size).toBe(0)
    }
  },
)

test('reloaded login information keeps the ids and the address, and calls back without a reply too', async () => {
  const host = makeHost()
  Object.assign(host.loginInfo, { corpId: 'c', depId: 'd', ip: '::1' })
  answer({
    bsuc: 1,
    result: { opercode: 'u', corpid: 'x', ip: 'y', logindate: '2024-05-01', storetype: 'ftp' },
  })
  // Resolves only through the callback, so a load that never calls back would let the test time
  // out.
  await new Promise<void>((done) => host.loadLoginInfo(done))
  // `corpId` and `ip` keep their values although the reply brings others, and the date takes
  // slashes.
  expect(host.loginInfo).toMatchObject({ loginCode: 'u', loginDate: '2024/05/01', corpId: 'c', ip: '::1' })
  expect(host.storetype).toBe('ftp')
  vi.mocked(callOperation).mockRejectedValueOnce(new Error('lost'))
  await new Promise<void>((done) => host.loadLoginInfo(done))
  expect(host.loginInfo.loginCode).toBe('u')
})
