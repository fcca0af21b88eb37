// @vitest-environment happy-dom
import '../test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import type { MenuNode } from '@common/wire/frame'
import { decode } from '../encoding'
import { confirm, toast } from '../messages'
import { TransportError } from '../request/failure'
import { transport } from '../request/transport'
import { doSp } from './flow'
import { menuAuth, menuFav } from './menu'
import { exportUserDefExcel } from './spreadsheet'
import * as actions from './table'

vi.mock('../messages')
vi.mock('../request/transport')

/**
 * The body of the server's answer. A test queues one with a `Once` method, and later requests fall
 * back to the success that `beforeEach` sets.
 */
const reply = vi.fn()
/**
 * Only the last request is kept, so a test has to look at it before it sends another.
 */
let sent: { type: string | null; method: string; values: Record<string, string> }

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue()
  reply.mockReset().mockResolvedValue({ bsuc: true, result: 'r' })
  // Takes the place of the network below the whole request code, so the tests see what would
  // really go out. The operation's name is taken out of the address first; what is left there
  // counts as the values of a `get`, while other methods have theirs in the body. A value that
  // `decode` makes nothing of is compared as it was sent.
  vi.mocked(transport).mockImplementation(async ({ url, method, body }) => {
    const query = new URL(url).searchParams
    const type = query.get('type')
    for (const name of ['type', 'typeid']) query.delete(name)
    const fields = Object.fromEntries(method === 'get' ? query : new URLSearchParams(String(body)))
    const values = Object.entries(fields).map(([name, value]) => [name, decode(value) || value])
    sent = { type, method, values: Object.fromEntries(values) }
    return { data: await reply(), status: 200, headers: {} }
  })
})

const { doResponse, doCompute, callWebApi, reflect, qichacha, resetAuthData } = actions
/**
 * Makes a promise of an action with a callback: it resolves with the first thing that the callback
 * gets. Where the callback isn't called, the test runs into its time limit.
 */
const answered = (call: (done: (reply: unknown) => void) => void) => new Promise(call)

test.each<[string, (done: (reply: unknown) => void) => void, string, object]>([
  ['execrespone', (done) => doResponse('r1', { a: 1 }, done), 'post', { rescode: 'r1', a: '1' }],
  ['execrespone', (done) => doResponse('r1', null, done), 'post', { rescode: 'r1' }],
  ['docompute', (done) => doCompute('c1', { a: 1 }, done), 'post', { code: 'c1', a: '1' }],
  ['callwebapi', (done) => callWebApi({ a: [1] }, done), 'post', { data: '{"a":[1]}' }],
  [
    'reflection',
    (done) => reflect('lib', 'Stock', 'count', 'p', done),
    'post',
    { assembly: 'lib', classname: 'Stock', method: 'count', para: 'p' },
  ],
  [
    'sysrun_qichacha',
    (done) => qichacha({ path: 'p', keyval: 'k' }, done),
    'get',
    { path: 'p', keyval: 'k' },
  ],
  ['sysrun_authset', (done) => resetAuthData(done), 'get', {}],
  ['sysrun_menuvalidate', (done) => menuAuth('m1', done), 'get', { code: 'm1' }],
])('%s gets the values of its caller', async (type, call, method, values) => {
  const answer = await answered(call)
  expect(sent).toEqual({ type, method, values })
  // `menuAuth` hands on the bare `result`, the others the whole reply.
  expect(answer).toEqual(type === 'sysrun_menuvalidate' ? 'r' : { bsuc: true, result: 'r' })
})

test('a lost connection reaches the failure callback, and promises give the reply or the response', async () => {
  reply.mockRejectedValueOnce(new Error('lost'))
  // The success callback is left out, so only the failure callback can end this wait.
  await answered((done) => doResponse('r1', {}, undefined, () => done('')))
  await expect(actions.doResponseAsync('r1')).resolves.toEqual({ bsuc: true, result: 'r' })
  await expect(actions.connTest('c', 'd')).resolves.toMatchObject({ status: 200, data: { bsuc: true } })
})

test.each([
  ['lost answers to a press', true, new TransportError('lost'), ['无法连接服务器，请检查网络后重试']],
  ['those to a timer', false, new TransportError('lost'), []],
  ['what a stored script throws', false, scriptFault(), ['脚本[order pay]执行错误:no price']],
])('who waits for the reply alone reads of %s', async (_, isActive, error, told) => {
  vi.stubGlobal('navigator', { userActivation: { isActive } })
  // Messages of the row before would otherwise count here, as the whole list of calls is compared
  // below.
  vi.clearAllMocks()
  const isLost = error instanceof TransportError
  if (isLost) reply.mockRejectedValueOnce(error)
  // Without a failure callback the caller has no way to hear of a lost connection. In the last row
  // the reply does arrive, and it is the callback itself that throws.
  doResponse('r1', {}, () => {
    if (!isLost) throw error
  })
  // `doResponse` returns nothing to wait for, so the entry in the log is the sign that the failure
  // was dealt with. Only then can an empty list of messages mean that none was shown.
  await vi.waitFor(() => expect(console.error).toHaveBeenCalled())
  vi.unstubAllGlobals()
  expect(vi.mocked(toast.warning).mock.calls.map(String)).toEqual(told)
})

function scriptFault(): Error {
  const error = new Error('no price')
  // The script's name in the expected message, `order pay`, comes from this path in the stack.
  error.stack = 'at scripts/order/pay.js:1'
  return error
}

test('a favourite changes everywhere in the menu and joins its group', async () => {
  const entry: MenuNode = { ccode: 'a', bfav: '' }
  const group: MenuNode = { ccode: 'fav02' }
  const copy: MenuNode = { ccode: 'a', bfav: '0' }
  // `copy` is another object with the same `ccode`, two levels down, while `entry` itself isn't in
  // the menu at first. The change must therefore find its nodes by code and not by identity.
  const menu = [
    { ccode: 'myfavorite', items: [group] },
    { ccode: 'm', items: [{ ccode: 'n', items: [copy] }] },
  ]
  const toggle = () => answered((done) => menuFav(entry, menu, done))

  // A refusal must leave the entry untouched; the two presses after it then go from '' to '1' and
  // on to '0'.
  reply.mockResolvedValueOnce({ bsuc: 0, msg: '不行' })
  await toggle()
  expect(toast.warning).toHaveBeenLastCalledWith('不行')
  expect(entry.bfav).toBe('')

  await toggle()
  expect(sent.values).toEqual({ menucode: 'a', bfav: '1' })
  expect([entry.bfav, copy.bfav, group.items]).toEqual(['1', '1', [entry]])
  await toggle()
  expect([entry.bfav, copy.bfav, group.items]).toEqual(['0', '0', []])
})

test('a batch of approvals is one text, and its caller hears of every outcome', async () => {
  const task = { cvoucherno: 'v', cvoucherid: '1', cnodeid: 'n', cversion: '2' }
  const approve = () => answered((done) => void doSp([task, task], '1', '同意', done))

  // The reply is a text with a bare key and single quotes, which strict JSON would reject; the
  // caller still gets an object.
  reply.mockResolvedValueOnce("{success:1,msg:'好'}")
  await expect(approve()).resolves.toEqual({ success: 1, msg: '好' })
  // Each task gives its number, id, node and version, joined by `^` and followed by `sp`; a comma
  // parts the tasks. The same task twice stays twice.
  expect(sent.values).toEqual({
    info: 'v^1^n^2^sp^,v^1^n^2^sp^',
    ispass: '1',
    memo: '同意',
    notify: '',
    notifymeo: '',
  })
  // The caller has one callback for everything, so a lost connection has to arrive there as a
  // reply with `success: 0`.
  reply.mockRejectedValueOnce(new Error('lost'))
  await expect(approve()).resolves.toMatchObject({ success: 0, msg: 'lost' })
})

test('a produced spreadsheet is opened by its name, and by a click where its window was blocked', async () => {
  // `null` is what a browser gives for a blocked window. The confirmed question then leads to a
  // second try, hence the same address twice below.
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  vi.mocked(confirm).mockResolvedValueOnce(true)
  reply.mockResolvedValueOnce({ bsuc: true, result: '库存&1.xlsx' })
  await exportUserDefExcel('r1', {}, '库存')
  // The `&` in the file's name has to travel as `%26`, or the name would end at `库存` and the rest
  // would pass for another parameter.
  const address =
    'http://server/sysplat/dataget/data.ashx?type=userdefexportdown&fname=库存%261.xlsx&title=库存'
  expect(open.mock.calls).toEqual([[address], [address]])
})
