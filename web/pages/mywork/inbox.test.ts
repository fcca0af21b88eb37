// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { hear } from '@common/heard'
import { say, typed } from '@common/sentence'
import { TransportError } from '@/lib/request/failure'
import { callOperation, Refusal } from '@/lib/request/operation'
import { alertBox, loading } from '@/lib/messages'
import { mobiletype } from '@/lib/environment'
import { bindingAddress, ddconfig } from '@/lib/platforms'
import { getLoginInfo } from '@/lib/session'
import { store } from '@/lib/store'
import { keepTable } from '@/lib/translation'
import { chosenText } from './decisions'
import { createInbox } from './inbox'
import { voucherAddress } from './work'

vi.mock('@/lib/messages')
/** What is called when a decision is made somewhere; the page asks for the tasks first. */
const follow = vi.hoisted(() => ({ news: undefined as (() => void) | undefined }))
// Each call puts its load function in the same slot, so `news` holds the one handed over last. The
// factory runs before the imports, which is why `follow` has to be hoisted as well.
vi.mock('@/lib/waiting', () => ({
  followWaiting: (_kind: string, load: () => void) => ((follow.news = load), () => undefined),
}))
vi.mock('@/lib/session')
vi.mock('@/lib/platforms')
vi.mock(import('@/lib/environment'), async (original) => ({ ...(await original()), mobiletype: vi.fn() }))
// Only the call itself is replaced. `accepted` and `Refusal` stay real, as the lists read replies
// with the one and a test below throws the other.
vi.mock(import('@/lib/request/operation'), async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))

/**
 * `more` is spread last, so it wins over the defaults. Without it a task is neither held nor
 * urgent and stands on the normal page.
 */
const task = (key: string, more = {}) => ({
  ...{ cvoucherno: 'order', cvoucherid: key, cnodeid: 'n', cversion: '7', cformid: 'order', keyid: key },
  ...{ ctitle: `订单${key}`, cdescription: '金额12000', bhold: '0', curgtype: '', burgent: '0' },
  ...more,
})

/** What the server answers, by operation. */
let answers: Record<string, () => unknown>
let waiting: object[]
/**
 * Wrapping the values in an array keeps each matching call as one entry, in the order of the
 * calls; other operations leave nothing behind.
 */
const sent = (name: string) =>
  vi.mocked(callOperation).mock.calls.flatMap(([called, values]) => (called === name ? [values] : []))

beforeEach(() => {
  // By page: a and e are normal, b is urgent, c is held, and d is both urgent and held. Only e
  // belongs to another group.
  waiting = [
    task('a'),
    task('b', { burgent: '1' }),
    task('c', { bhold: '1' }),
    task('d', { bhold: '1', burgent: '1' }),
    task('e', { cvoucherno: 'request' }),
  ]
  // The first group starts expanded, here `request`. The group `none` has no tasks and so must not
  // show up in `mainItem`.
  const main = [{ cvoucherno: 'request' }, { cvoucherno: 'order' }, { cvoucherno: 'none' }]
  // `waiting` is read at the time of the call, so a test that assigns it changes what the next
  // load brings. There is no `result1`, hence no totals, and a search stays within the loaded
  // list.
  answers = { sysrun_getmywork: () => ({ result: { main, children: waiting } }) }
  vi.mocked(callOperation)
    .mockReset()
    .mockImplementation(async (name) => answers[name]?.() ?? { bsuc: true })
  vi.mocked(getLoginInfo).mockResolvedValue(true)
  vi.mocked(mobiletype).mockReturnValue('')
})

async function inboxAt(query: Record<string, string> = {}) {
  const inbox = createInbox({ query })
  await inbox.start()
  return inbox
}

const keys = (items: { cvoucherid: string }[]) => items.map(({ cvoucherid }) => cvoucherid).join('')

// The held page puts urgent tasks first, hence d before c. Groups follow their first task in the
// list, not the order of `main`, so `order` comes before the expanded `request`.
test('tasks stand on their pages, and a batch takes every ticked one in the order of the list', async () => {
  const inbox = await inboxAt()
  expect([inbox.urgentItem, inbox.holdItem].map(keys)).toEqual(['bd', 'dc'])
  expect(inbox.mainItem.map(({ group, items }) => [group.cvoucherno, group.bexpand, keys(items)])).toEqual([
    ['order', false, 'a'],
    ['request', true, 'e'],
  ])

  // One tick on an urgent task and one on a held one: `allCheck` takes away the first and leaves
  // the second.
  for (const item of inbox.arrdetail) item.bck = 'bc'.includes(item.cvoucherid)
  inbox.searchvalue = '12,000'
  // `allCheck` copies this flag to the normal tasks that the search shows. Both descriptions
  // contain 12000, so a and e are ticked, and c still is.
  inbox.checkall = true
  inbox.allCheck()
  // This search hides c and e, yet the batch below has to contain them.
  inbox.searchvalue = '订单a'
  inbox.showSp()
  await inbox.doSp1()
  const info = 'order^a^n^7^sp^,order^c^n^7^sp^,request^e^n^7^sp^'
  expect(sent('sysrun_flowvery')).toEqual([{ info, ispass: '1', memo: '同意' }])
})

test('an opinion that nobody typed is sent as the system’s own, whatever language it was read in', async () => {
  keepTable({ langinfo: [{ cdes: '驳回', clang1: 'Rejected' }] })
  store.set('zolva_lang', 'clang1')
  // The store outlives the test. The hook also runs after a failed assertion, so later tests don't
  // read in this language.
  onTestFinished(() => store.set('zolva_lang', ''))
  const inbox = await inboxAt()
  // The first round leaves the suggested opinion as it was shown, the second adds words to it.
  // Only the first may go back to the system's own wording.
  for (const memo of ['Rejected', 'Rejected: too dear']) {
    for (const item of inbox.arrdetail) item.bck = item.cvoucherid === 'a'
    inbox.showSp()
    inbox.batchapprovetype = '0'
    inbox.statechange()
    expect(inbox.batchapprovememo).toBe('Rejected')
    inbox.batchapprovememo = memo
    await inbox.doSp1()
  }
  expect(sent('sysrun_flowvery').map((values) => values?.memo)).toEqual(['驳回', 'Rejected: too dear'])
})

// The helper sets the new decision and the present opinion before `statechange`, which has to tell
// from the text alone whether it is still a suggestion.
test('an opinion gives way to that of another decision until somebody changes or empties it', async () => {
  const inbox = await inboxAt()
  const after = (memo: string, batchapprovetype: string) => {
    Object.assign(inbox, { batchapprovetype, batchapprovememo: memo })
    inbox.statechange()
    return inbox.batchapprovememo
  }
  expect(after('同意', '0')).toBe('驳回')
  expect(after('驳回', '1')).toBe('同意')
  for (const memo of ['同意，但请尽快', '']) expect(after(memo, '0')).toBe(memo)
})

test('a summary is markup in every language', async () => {
  keepTable({ langinfo: [{ cdes: '研发&设计', clang1: 'R&D' }] })
  store.set('zolva_lang', 'clang1')
  onTestFinished(() => store.set('zolva_lang', ''))
  hear({ said: [say`部门：${'研发&设计'}，${typed('<b>')}`] })
  // The summary is unescaped to 部门：研发&设计，<b>, which fits the sentence heard above. The department
  // is then translated to R&D and the typed piece left alone, and the result is escaped again, so
  // & and < come out as markup.
  waiting = [task('a', { cdescription: '部门：研发&amp;设计，&lt;b>' })]
  expect((await inboxAt()).arrdetail[0]?.cdescription).toBe('部门：R&amp;D，&lt;b>')
})

test('a search asks the server, which may have more than it sent; ticked tasks stay, and are told of', async () => {
  vi.useFakeTimers()
  const whole = waiting
  // Totals in the answer are what makes the page send searches to the server. The lists hold five
  // tasks, while the server counts 2000 for `order` alone.
  const totals = { groups: { order: 2000, request: 1 }, urgent: 2, held: 2 }
  answers.sysrun_getmywork = () => ({
    result: { main: [{ cvoucherno: 'order' }], children: waiting },
    result1: totals,
  })
  const inbox = await inboxAt()
  // `main` lacks `request`, so that group is left out with its one task: the normal page counts
  // 2000, not 2001.
  expect(inbox.totals).toEqual({ groups: 1, normal: 2000, urgent: 2, held: 2 })
  await inbox.loadMoreWork()
  for (const item of inbox.detailItem) item.bck = true

  // 200 ms is shorter than the pause of 300 ms after which the server is asked, so typing again
  // makes the first search stale.
  const type = async (text: string) => {
    inbox.searchvalue = text
    await vi.advanceTimersByTimeAsync(200)
  }
  waiting = [task('z', { ctitle: '最早' }), ...whole]
  await type('最')
  // The server has answered for another text than the one in the box, so the count is 0 until its
  // reply comes.
  expect(inbox.totals.normal).toBe(0)
  await type('最早')
  await vi.advanceTimersByTimeAsync(300)
  vi.useRealTimers()
  // `loadMoreWork` raised the size from 1000 to 2000 for the same text. A new text starts at 1000
  // again, and 最 alone was never sent.
  expect(sent('sysrun_getmywork').map((values) => [values?.memo, values?.pagesize])).toEqual([
    ['', 1000],
    ['', 2000],
    ['最早', 1000],
  ])
  // a and e came with the answer because they were ticked, not because they match. The lists keep
  // such keys apart, so the two stay hidden and are counted as hidden.
  expect([keys(inbox.detailItem), keys(inbox.tickedItems), inbox.hiddenTicks]).toEqual(['z', 'ae', 2])
  expect(String(chosenText(inbox))).toBe('已选 2 项，其中 2 项不在当前搜索结果中')
})

test('after a lost answer or a refusal the lists come again, and what still waits stays ticked', async () => {
  const inbox = await inboxAt()
  inbox.checkall = true
  inbox.allCheck()
  inbox.showSp()
  // The server's list changes before the error is thrown, as if part of the batch had gone
  // through. The reload that follows then finds only the tasks named in `left`.
  const fail = (left: string, error: Error) => () => {
    waiting = [task('b', { burgent: '1' }), task('e', { cvoucherno: 'request' })].filter(({ keyid }) =>
      left.includes(keyid),
    )
    throw error
  }
  answers.sysrun_flowvery = fail('be', new Refusal({ msg: '已审批' }))
  await inbox.doSp1()
  // b still waits but was never ticked, so e alone remains and the dialog stays open for it.
  expect([keys(inbox.tickedItems), inbox.spvisible]).toEqual(['e', true])
  answers.sysrun_flowvery = fail('b', new TransportError('lost'))
  await inbox.doSp1()
  // With e gone too, no tick is left and the dialog closes.
  expect([keys(inbox.arrdetail), inbox.spvisible]).toEqual(['b', false])
})

test('an open dialog drops what somebody else has decided on or changed, and tells of it', async () => {
  const inbox = await inboxAt()
  for (const item of inbox.arrdetail) item.bck = 'ace'.includes(item.cvoucherid)
  inbox.showSp()
  // Replaces the task by whatever is in `now`, or removes it if that is empty, then reloads with
  // ticks kept. The result is the part of the last alert behind the colon, and whether the dialog
  // is still open.
  const become = async (key: string, ...now: object[]) => {
    waiting = waiting.flatMap((item) => ((item as { keyid: string }).keyid === key ? now : item))
    await inbox.loadVeryData(true)
    return [String(vi.mocked(alertBox).mock.lastCall?.[0]).split('：')[1], inbox.spvisible]
  }
  expect(await become('a')).toEqual(['订单a', true])
  // `changes` is part of a task's key, so the changed c counts as another task and loses its tick,
  // although it still waits.
  expect(await become('c', task('c', { changes: '1' }))).toEqual(['订单c', true])
  expect(await become('e')).toEqual(['订单e', false])
})

test('what is done to a single record leaves the other ticks', async () => {
  const inbox = await inboxAt()
  for (const item of inbox.arrdetail) item.bck = 'ae'.includes(item.cvoucherid)
  waiting = waiting.slice(1)
  inbox.loadListData('')
  inbox.closeDialog('')
  // Both calls above start a load without returning a promise, so the test has to wait for the
  // list itself.
  await vi.waitFor(() => expect(keys(inbox.arrdetail)).toBe('bcde'))
  expect(keys(inbox.tickedItems)).toBe('e')
})

test('steps that want a signature are decided on the open record', async () => {
  waiting = [task('a', { bsign: '1' }), task('b')]
  const inbox = await inboxAt()
  // Replaced before `itemSp` runs, so that the test sees which record would be opened.
  inbox.openVoucher = vi.fn()
  const [signed] = inbox.arrdetail
  if (signed) inbox.itemSp(signed)
  expect([vi.mocked(inbox.openVoucher).mock.lastCall?.[0], inbox.spvisible]).toEqual([signed, false])
  for (const item of inbox.arrdetail) item.bck = true
  inbox.showSp()
  // A batch can't contain a signature: opening the dialog takes the tick from a and goes on with
  // b.
  expect([keys(inbox.tickedItems), inbox.spvisible]).toEqual(['b', true])
})

test('a page of decisions that did not come is asked for again, and an earlier search is dropped', async () => {
  const inbox = await inboxAt()
  const rows = (title: string) => ({ result: [{ title }], result1: { pagecount: 2 } })
  const titles = () => inbox.pageinfo3.arrdata.map(({ title }) => title)
  // Holds the reply to the first search back until the second has been shown. The late `old` must
  // not replace `new`.
  let answerFirst: (reply: unknown) => void = () => {}
  answers.sysrun_jwspdata = () => new Promise((done) => (answerFirst = done))
  const first = inbox.doSearch3()
  answers.sysrun_jwspdata = () => rows('new')
  await inbox.doSearch3()
  answerFirst(rows('old'))
  await first
  expect(titles()).toEqual(['new'])

  answers.sysrun_jwspdata = () => ({ bsuc: false })
  await inbox.loadMoreData()
  answers.sysrun_jwspdata = () => rows('more')
  // Two calls at once may send only one request. The call after them sends none, as page 2 of 2
  // has been reached.
  await Promise.all([inbox.loadMoreData(), inbox.loadMoreData()])
  await inbox.loadMoreData()
  expect(titles()).toEqual(['new', 'more'])
  // Two searches for page 1, then the failed page 2 and its repetition.
  expect(sent('sysrun_jwspdata').map((values) => values?.page)).toEqual([1, 1, 2, 2])

  answers.sysrun_jwspdata = () => ({ bsuc: false, msg: '出错' })
  vi.mocked(loading).mockClear()
  // Whoever has emptied the box goes on typing.
  await inbox.doSearch3('emptying')
  expect(loading).not.toHaveBeenCalled()
  expect([titles(), inbox.pageinfo3.fault]).toEqual([[], '出错'])
  answers.sysrun_jwspdata = () => rows('more')
  await inbox.loadMoreData()
  await inbox.loadMoreData()
  expect([titles(), inbox.pageinfo3.fault]).toEqual([['more'], ''])

  // News bring all pages again, for what was looked for.
  inbox.pageinfo3.memo = 'typed since'
  answers.sysrun_jwspdata = () => rows('newest')
  follow.news?.()
  await vi.waitFor(() => expect(titles()).toEqual(['newest', 'newest']))
  // The last request carries the memo of the last search, not the text put in the box since, and
  // its page shows that the reload went on to the second one.
  expect(sent('sysrun_jwspdata').at(-1)).toMatchObject({ page: 2, memo: '' })

  const notices = await inboxAt({ type: 'tz' })
  // Notices have an operation of their own for what is done.
  answers.sysrun_tzdata = () => rows('read')
  await notices.doSearch3()
  expect(notices.pageinfo3.arrdata).toMatchObject([{ title: 'read' }])
})

// The number is the outcome of `ddconfig`: 3 leads to the binding page, 2 just stops, and no
// outcome is a failure. In none of the three cases may `sysrun_getmywork` be called.
test.each([
  ['a user who is not bound, and signs in first,', 3, '', ['bind /mywork']],
  ['a platform that failed', undefined, '登录失败', []],
  ['a page that is being left', 2, '', []],
] as const)('%s shows nobody else’s tasks', async (_case, outcome, fault, pages) => {
  // Without a mobile type the start would skip `ddconfig` and go straight to the session.
  vi.mocked(mobiletype).mockReturnValue('wx')
  vi.mocked(ddconfig).mockResolvedValue(outcome)
  vi.mocked(bindingAddress).mockImplementation((path) => `bind ${path}`)
  const opened: string[] = []
  const inbox = createInbox({ path: '/mywork', go: (path) => void opened.push(path) })
  await inbox.start()
  expect([inbox.startFault, sent('sysrun_getmywork'), opened]).toEqual([fault, [], pages])
})

test('records without a form have a page of the server, which their keys can’t change', () => {
  // Unescaped, the & in this key would begin a second `sp` parameter and the # would cut off the
  // rest of the address.
  const row = { cvoucherno: 'a', cvoucherid: '1&sp=0#', cnodeid: 'n', cversion: '7', cformid: '', keyid: '' }
  const place = { baseUrl: 'https://h/', agentid: '5', isTask: true }
  // The core page gets the task's node and version but no `agentid`; the framework page gets the
  // `agentid`, and no task part because `isTask` is off.
  expect([
    voucherAddress(row, { ...place, edition: 'core' }),
    voucherAddress(row, { ...place, edition: 'framework', isTask: false }),
  ]).toEqual([
    'https://h/plat/voucher?voucherno=a&keyid=1%26sp=0%23&sp=1&nodeid=n&version=7&from=new',
    'https://h/touch/voucher.aspx?vo=a&keyid=1%26sp=0%23&agentid=5',
  ])
})
