// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { createApp, h, nextTick, shallowReactive } from 'vue'
import type { AppFileReceiver, AppUploadRequest } from '@common/bridge'
import { bridge } from '@/lib/bridge'
import { encode } from '@/lib/encoding'
import * as environment from '@/lib/environment'
import { uploadFile } from '@/lib/files'
import { alertBox, confirm, toast } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { toasts } from '@/lib/testing'
import type { FormHost } from '@/components/host'
import { saveProblems } from '@/components/host/record/checks'
import { noFileEdits } from '@/components/host/record/open-record'
import { recogniseCopies } from '@/components/host/record/row-memory'
import { unsentFiles } from '@/components/host/record/uploads'
import { fakeHost, hide } from '@/components/host/testing'
import { createUpload, type Upload, type UploadProps } from './upload'

// Vitest lifts the mocks above the imports, so upload.ts and all that it loads already get them.
// What the user would see or be asked is read from these mocks, and a test that removes a file
// first has to let confirm answer true.
vi.mock('@/lib/messages')
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))
// Only uploadFile is replaced. callOffUpload stays real and ends in the mocked callOperation,
// where the tests read its request, and UnfinishedUpload stays the class that store() checks
// errors against.
vi.mock('@/lib/files', async (original) => ({ ...(await original()), uploadFile: vi.fn() }))
// The factory replaces the whole module, and compressPicture is not in it. A test whose settings
// ask for smaller pictures would have to add it here, as Vitest throws on an export that a factory
// doesn't give.
vi.mock('@/lib/files/pictures', () => ({
  isPicture: async () => true,
  pictureText: async ({ name }: File) => `data:${name}`,
}))
// The functions keep their real work until a test overrides one, as those about the phone app do
// with uploadtype.
vi.mock('@/lib/environment', { spy: true })

const call = vi.mocked(callOperation)
const store = vi.mocked(uploadFile)
const file = (name: string) => new File(['x'], name)
/**
 * The server's file name differs from the picked one on purpose: a.txt is answered with "1.txt"
 * for the id "1". A list that reads "a.txt" thus proves that the name of the picked file won.
 */
const stored = (name: string) => ({ bsuc: true, result: [{ filename: `${name}.txt`, fileid: name }] })
/**
 * The name serves as the date too, so sorting by ddate, which is the default, gives the order of
 * the names.
 */
const listed = (...names: string[]) => ({
  bsuc: true,
  result: names.map((name) => ({ filename: name, fileid: name, ddate: name })),
})
const names = ({ fileList }: Upload) => fileList.map(({ name }) => name)
/**
 * A timer fires after the promises that are ready have run, so answers that are already there and
 * the updates of Vue are through by then. Work that waits for a longer timer of its own is not.
 */
const settled = () => new Promise((done) => setTimeout(done))

function first<Item>([item]: readonly Item[]): Item {
  if (item === undefined) throw new Error('The list is empty')
  return item
}

// clearAllMocks forgets the calls but keeps what a mock was told to answer. An answer given
// without "Once" therefore lasts into the tests that follow, unless it is set anew, as it is here
// for callOperation.
beforeEach(() => {
  vi.clearAllMocks()
  // take() logs each upload that fails, which many of these tests bring about.
  vi.spyOn(console, 'error').mockReturnValue()
  call.mockResolvedValue(listed())
})

/** A control whose value comes back to it as its form would bring it. */
async function controlOf(options: object, given: Partial<UploadProps> = {}, members: Partial<FormHost> = {}) {
  // The voucherno turns up as "vo" in the request for the list. Each host starts with fileedits of
  // its own, as these hold the files under way and the removals: a test plays another record by
  // putting new ones in their place.
  const host = fakeHost([], {
    ismobile: false,
    isapproving: false,
    voucherinfo: { voucherno: 'order', bodys: [], autocode: false },
    fileedits: noFileEdits(),
    ...members,
  })
  return { host, ...(await placeIn(host, options, given)) }
}

/**
 * Puts a further control on a host that is already there. Tests use it for two controls of one
 * class, and for a control that comes back after it was closed.
 */
async function placeIn(host: FormHost, options: object, given: Partial<UploadProps> = {}) {
  // Controls are of a class unless told otherwise. A config among the given props replaces this
  // one as a whole, together with its options, so "multiple" is then off unless that config sets
  // it.
  const config = { name: 'files', title: '合同', field: 'cfile', options: { multiple: true, ...options } }
  // Shallow, so that a new modelValue or row is noticed while the config stays the very object
  // that was given: isOwn() compares configs by identity.
  const props = shallowReactive<UploadProps>({ config, modelValue: '', formlock: false, ...given })
  const made: Upload[] = []
  // createUpload runs in the setup of a real component, so that close() ends the control as
  // leaving the page would.
  const app = createApp({
    setup() {
      made.push(createUpload(host, props, { value: (value) => (props.modelValue = value), uploaded() {} }))
      return () => h('div')
    },
  })
  app.mount(document.createElement('div'))
  // The list of a record that has a key is loaded by now, so a test has to set the answer for it
  // before it makes the control.
  await settled()
  return { upload: first(made), props, close: () => app.unmount() }
}

test('files of a record are listed in their order, and another record brings its own', async () => {
  call.mockResolvedValue(listed('b', 'a', 'c'))
  const { upload, props } = await controlOf({ sorttype: '降序' }, { modelValue: 'one', formlock: true })
  // The dates are b, a and c in the order of the answer; descending they give c, b, a.
  expect(names(upload)).toEqual(['c', 'b', 'a'])

  // The slow answer about the second record must not stand below the third.
  let answerLate: (reply: unknown) => void = () => {}
  call.mockReturnValueOnce(new Promise((done) => (answerLate = done)))
  props.modelValue = 'two'
  // The tick lets the control ask for "two" and use up the open promise. Without it the default
  // answer set below could go to the wrong record. The files of "one" must be gone at once, not
  // only when the answer is there.
  await nextTick()
  expect(upload.fileList).toEqual([])
  call.mockResolvedValue(listed('third'))
  props.modelValue = 'three'
  await settled()
  answerLate(listed('second'))
  await settled()
  expect(names(upload)).toEqual(['third'])
})

test('files that are picked together stand in the order in which they were picked', async () => {
  const { upload } = await controlOf({})
  // Sent side by side, these would arrive as page2, page3, page1. inTurn() starts a file only when
  // the one before it is done, so the delays add up and the order of picking holds.
  const times = { page1: 20, page2: 0, page3: 10 }
  const arrived: string[] = []
  store.mockImplementation(async (_, { name }: File) => {
    await new Promise((done) => setTimeout(done, times[name as keyof typeof times]))
    arrived.push(name)
    return stored(name)
  })
  await upload.pick(Object.keys(times).map(file))
  expect(names(upload)).toEqual(['page1', 'page2', 'page3'])
  expect(arrived).toEqual(['page1', 'page2', 'page3'])
})

test('files that wait for one that does not get through fail with it, and each may be sent again', async () => {
  const { upload } = await controlOf({})
  // Only the reason "late" is passed on. When page1 fails, two others still wait, so inTurn()
  // throws the error again into the chain, and page2 and page3 are rejected without being sent.
  // After the last one the count of those waiting is 0.
  store.mockRejectedValueOnce(new TransportError('late'))
  store.mockImplementation((_, { name }: File) => Promise.resolve(stored(name)))
  const before = store.mock.calls.length
  await upload.pick(['page1', 'page2', 'page3'].map(file))
  // One call for three files: the two behind were not sent at all.
  expect(store.mock.calls.length - before).toBe(1)
  expect(upload.sending.map(({ fault }) => Boolean(fault))).toEqual([true, true, true])
  // Nobody waits any more, so inTurn() begins with a fresh promise and the old failure does not
  // reach the retries. They run one after the other, which keeps the order.
  for (const one of [...upload.sending]) await upload.retry(one)
  expect(names(upload)).toEqual(['page1', 'page2', 'page3'])
})

test('a new record gets one key for its files, and the save its real one', async () => {
  const { upload, props } = await controlOf({})
  const key = props.modelValue
  // The control gave the empty value a key before any file was picked; the files need something to
  // be stored under while the record has no key yet.
  expect(key).toMatch(/^[\da-f-]{36}$/)
  store.mockResolvedValueOnce(stored('1'))
  await upload.pick([file('合同 & 50%.pdf')])
  expect(names(upload)).toEqual(['合同 & 50%.pdf'])
  // Neither a changed key nor a request: the file was added from the reply to its upload, without
  // loading the list again.
  expect([props.modelValue, call.mock.calls.length]).toEqual([key, 0])

  // A save replaces the made-up key by that of the record. The control has to take this as a new
  // key and ask the server for the list.
  call.mockResolvedValue(listed('合同 & 50%.pdf'))
  props.modelValue = 'saved'
  await settled()
  expect(call.mock.lastCall?.[1]).toMatchObject({ vo: 'order', key: 'saved' })
  expect(names(upload)).toEqual(['合同 & 50%.pdf'])
})

test.each<[string, () => Promise<unknown>, string]>([
  ['a lost connection', () => Promise.reject(new Error('断开')), '断开'],
  ['a reply that names no file', () => Promise.resolve({ bsuc: true, result: [] }), '文件a.txt上传失败'],
])('%s leaves no finished file, and can be tried again', async (_, answer, text) => {
  const { upload } = await controlOf({})
  store.mockImplementationOnce(answer as typeof uploadFile)
  await upload.pick([file('a.txt')])
  expect([names(upload), upload.sending.map(({ fault }) => fault)]).toEqual([[], [text]])
  expect(toast.warning).toHaveBeenCalledWith(text)
  // The file had arrived, and only the answer was lost.
  call.mockResolvedValue(listed('1'))
  // The list now tells of the id "1", and the retry below is answered with the same id. The two
  // must end as one entry, under the name that was picked.
  await upload.loadImageList()
  store.mockResolvedValueOnce(stored('1'))
  await upload.retry(first(upload.sending))
  expect([names(upload), upload.sending]).toEqual([['a.txt'], []])
  // pick() makes the id once, and a retry sends the same entry again, so both uploads carry one
  // uploadid.
  const [sent, again] = store.mock.calls.map(([, , options]) => options?.uploadid)
  expect([sent, again]).toEqual([expect.any(String), sent])
})

test('a file that failed stays on the page until the server has heard that nobody wants it', async () => {
  const { upload } = await controlOf({})
  // This answer has to last for two files. "lost" is not "late", so the second file is tried
  // although the first one failed.
  store.mockRejectedValue(new TransportError('lost'))
  await upload.pick([file('a.txt'), file('b.txt')])
  // Kept before anything is dismissed, as the requests are compared with their ids when the list
  // is empty.
  const [one, other] = [...upload.sending]
  call.mockRejectedValueOnce(new TransportError('lost'))
  await upload.dismiss(first(upload.sending))
  // Two warnings come from the uploads and the third from the call that failed. dismiss() forgets
  // a file after the server's answer, so both are still there.
  expect([upload.sending.length, toasts().length]).toEqual([2, 3])
  call.mockResolvedValueOnce({ bsuc: true })
  await upload.dismiss(first(upload.sending))
  // Another server of the platform, which knows no such operation.
  call.mockResolvedValueOnce({ bsuc: false })
  await upload.dismiss(first(upload.sending))
  expect(upload.sending).toEqual([])
  expect(call.mock.calls).toEqual(
    [one, one, other].map((sent) => ['sysrun_calloffupload', { uploadid: sent?.id }]),
  )
  // clearAllMocks would leave the lasting rejection in place for the tests that follow.
  store.mockReset()
})

test('a file that arrives late stays with the record that it was picked for', async () => {
  const { upload, props } = await controlOf({}, { modelValue: 'one' })
  let arrive: (reply: ReturnType<typeof stored>) => void = () => {}
  store.mockReturnValueOnce(new Promise((done) => (arrive = done)))
  const picked = upload.pick([file('a.txt')])
  // The upload is still open when the key changes. As a class control it skips callOffLate() in
  // take(), so it is add(), given the key "one", that has to keep the file out of the list of
  // "two".
  props.modelValue = 'two'
  await settled()
  arrive(stored('1'))
  await picked
  expect([props.modelValue, upload.fileList, upload.sending]).toEqual(['two', [], []])
})

test('a single file belongs to its field', async () => {
  const delevent = 'this.form.data.gone = file.name'
  const config = { name: 'files', title: '合同', field: 'cfile', options: { notempty: true }, delevent }
  const { upload, props, host } = await controlOf({}, { config, field: 'cfile' })
  // Unlike a class, a single file gets no key in advance: the field would look filled although
  // nothing is there.
  expect(props.modelValue).toBe('')
  // enterRule() files the demand under the field and without "data", which only the rule of a
  // class has.
  expect(host.headattachment).toEqual({ cfile: { notempty: true, title: '合同' } })
  store.mockResolvedValueOnce(stored('1'))
  await upload.pick([file('a.txt'), file('b.txt')])
  // Two files are picked, but pick() cuts them down to the first. The field then holds the key of
  // the file.
  expect([store.mock.calls.length, props.modelValue]).toEqual([1, upload.singlekey])
  expect(store.mock.lastCall?.[0]).toContain('field=')

  vi.mocked(confirm).mockResolvedValue(true)
  // The refused removal must change nothing on the page. The second attempt gets the default
  // answer, whose bsuc is true; then the entry goes, the field is emptied and the script has noted
  // the name.
  call.mockResolvedValueOnce({ bsuc: false, msg: '已审核' })
  await upload.remove(first(upload.fileList))
  expect([names(upload), vi.mocked(alertBox).mock.lastCall]).toEqual([['a.txt'], ['已审核']])
  await upload.remove(first(upload.fileList))
  await settled()
  expect([names(upload), props.modelValue, host.data.gone]).toEqual([[], '', 'a.txt'])
})

test('what is removed goes with the save, and is back when the edit is given up', async () => {
  call.mockResolvedValue(listed('a', 'b'))
  const { upload, host } = await controlOf({}, { modelValue: 'one' })
  vi.mocked(confirm).mockResolvedValue(true)
  let answer: (reply: object) => void = vi.fn()
  call.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  // Not awaited, so that the save below is asked for while the server still owes its answer.
  const removing = upload.remove(first(upload.fileList))
  // A save that is asked for before the answer waits.
  const saved = host.pending.settled().then(() => [...(host.fileedits?.removed ?? [])])
  await settled()
  answer({ bsuc: true })
  expect(await saved).toEqual(['a'])
  await removing
  // "withsave" marks a file that the stored record already had. The server gets the request now,
  // while the page notes the id among the removed ones of these edits.
  expect(call.mock.lastCall).toEqual(['sysrun_deletefile', { fileid: 'a', atttype: '', withsave: '1' }])
  // The server still lists both files, so the control itself has to leave out what the edits call
  // removed.
  await upload.loadImageList()
  expect([names(upload), host.fileedits?.removed]).toEqual([['b'], ['a']])
  // New edits know of no removal. The same list as before then shows both files again, though the
  // key has not changed.
  Object.assign(host, { fileedits: noFileEdits() })
  await settled()
  expect(names(upload)).toEqual(['a', 'b'])
  // A draft tells what had been removed before it was stored.
  Object.assign(host, { fileedits: noFileEdits(['b']) })
  await settled()
  expect(names(upload)).toEqual(['a'])
})

test('a file that was picked by mistake leaves a stored record at once, whatever becomes of the edit', async () => {
  call.mockResolvedValueOnce(listed('a'))
  const { upload, host } = await controlOf({}, { modelValue: 'one' })
  vi.mocked(confirm).mockResolvedValue(true)
  store.mockResolvedValueOnce(stored('wrong'))
  await upload.pick([file('wrong.txt')])
  // Files that came in during this edit are noted, which is how a removal can tell them from those
  // of the stored record.
  expect(host.fileedits?.added).toEqual([{ fileid: 'wrong', name: 'wrong.txt', key: 'one' }])
  // A copy is walked through, as each removal changes the list.
  for (const entry of [...upload.fileList]) await upload.remove(entry)
  // The file that was there before waits for the save, and the one just added goes without
  // "withsave".
  expect(call.mock.calls.slice(-2).map(([, request]) => request)).toEqual([
    { fileid: 'a', atttype: '', withsave: '1' },
    { fileid: 'wrong', atttype: '' },
  ])
})

test('a record that is loaded anew shows what others have done to its files', async () => {
  call.mockResolvedValue(listed('old'))
  const { upload, host } = await controlOf({}, { modelValue: 'one' })
  call.mockResolvedValue(listed('new'))
  // The key stays "one", so the new edits alone must be enough to have the list loaded again.
  Object.assign(host, { fileedits: noFileEdits() })
  await settled()
  expect(names(upload)).toEqual(['new'])
})

test('a field that holds something else than a file of its own gets a new key with its first file', async () => {
  const config = { name: 'files', field: 'cfile', options: {} }
  // The value is plain text and no key of a file. It leaves the field open, and the first upload
  // overwrites it.
  const { upload, props } = await controlOf({}, { config, field: 'cfile', modelValue: '见附件' })
  store.mockResolvedValueOnce(stored('1'))
  await upload.pick([file('a.txt')])
  expect([names(upload), props.modelValue]).toEqual([['a.txt'], expect.stringMatching(/^[\da-f-]{36}$/)])
})

test('a new record begins without the files that were picked for the one before', async () => {
  const config = { name: 'files', field: 'cfile', options: {} }
  const { upload, props, host } = await controlOf({}, { config, field: 'cfile' })
  store.mockRejectedValueOnce(new Error('断开'))
  await upload.pick([file('lost.txt')])
  // The control shows what is in the "sending" of the current edits, so what failed disappears
  // together with the old ones.
  Object.assign(host, { fileedits: noFileEdits() })
  await nextTick()
  expect(upload.sending).toEqual([])

  let arrive: (reply: ReturnType<typeof stored>) => void = () => {}
  store.mockReturnValueOnce(new Promise((done) => (arrive = done)))
  const picked = upload.pick([file('late.txt')])
  // This time the file is still on its way. take() kept the edits that it began with, sees that
  // others are in place, and calls the file off instead of adding it; the field stays empty.
  Object.assign(host, { fileedits: noFileEdits() })
  await nextTick()
  arrive(stored('1'))
  await picked
  expect([props.modelValue, upload.fileList, upload.sending]).toEqual(['', [], []])
})

test('a file that failed waits for its control, which a card may take off the page meanwhile', async () => {
  const given = { config: { name: 'files', field: 'cfile', options: {} }, field: 'cfile', modelValue: '无' }
  const { upload, host, close } = await controlOf({}, given)
  store.mockRejectedValueOnce(new Error('断开')).mockResolvedValueOnce(stored('1'))
  await upload.pick([file('a.txt')])
  close()
  // The failed file lives in the edits of the host, not in the control. The new control finds it
  // because both were given the same config object; an equal copy without a key would not do.
  const { upload: again, props } = await placeIn(host, {}, given)
  await again.retry(first(again.sending))
  expect([names(again), props.modelValue]).toEqual([['a.txt'], again.singlekey])
})

test('a picture in its field is waited for, and reaches its own record alone', async () => {
  const config = { name: 'files', field: 'cfile', options: { base64: true } }
  const { upload, props, host } = await controlOf({}, { config, field: 'cfile' })
  const pick = () => upload.pick([new File(['x'], 'a.png', { type: 'image/png' })])
  const done: string[] = []
  // The script is made slow, to show that a save waits for its end and not just for the picture:
  // keepPicture() awaits it within pending.during().
  upload.afterupload = async () => {
    await settled()
    done.push('script')
  }
  void pick()
  await host.pending.settled()
  expect([props.modelValue, done]).toEqual(['data:a.png', ['script']])

  props.modelValue = ''
  await nextTick()
  const late = pick()
  // The edits change while the picture is being read. keepPicture() compares them before it sets
  // the value, so the field of the new record stays empty.
  Object.assign(host, { fileedits: noFileEdits() })
  await late
  expect(props.modelValue).toBe('')
})

test('a single file is not replaced by another one', async () => {
  const config = { name: 'files', field: 'cfile', options: {} }
  const { upload } = await controlOf({}, { config, field: 'cfile' })
  store.mockResolvedValue(stored('1'))
  await upload.pick([file('old.txt')])
  await upload.pick([file('new.txt')])
  // The second pick ends at isOpen, before anything is sent: one upload, and one warning that asks
  // to remove the old file first.
  expect([names(upload), store.mock.calls.length, toasts().length]).toEqual([['old.txt'], 1, 1])
})

test('a required class blocks the save while it is there and empty', async () => {
  const checks = { checkValidate: () => true, headitems: {}, formError: [] }
  const { upload, host, close } = await controlOf(
    { notempty: true, classcode: 'c', classname: '合同' },
    {},
    checks,
  )
  // Asked anew each time, as the rule and the list change between the checks.
  const problems = () => [...saveProblems(host, [])]
  expect(problems()).toEqual(['附件合同未上传'])
  store.mockRejectedValueOnce(new Error('断开')).mockResolvedValueOnce(stored('1'))
  await upload.pick([file('a.txt')])
  // What did not arrive must not pass for saved.
  expect(problems()[0]).toContain('a.txt')
  await upload.retry(first(upload.sending))
  expect(problems()).toEqual([])
  // With an empty list the class would block the save again. Closing the control takes back its
  // demand, and as no other control of the class has one, the rule no longer asks for a file.
  upload.fileList = []
  close()
  expect(problems()).toEqual([])
})

test('controls of one class fail each for itself, and have their files in common', async () => {
  const checks = { checkValidate: () => true, headitems: {}, formError: [] }
  const shared = { classcode: 'c', classname: '合同' }
  const record = { modelValue: 'one' }
  const { upload: upper, host } = await controlOf({ ...shared, notempty: true }, record, checks)
  // The second control demands nothing. enterRule() must not let it overwrite the rule, which
  // stays as strict as its strictest control.
  const { upload: lower } = await placeIn(host, shared, record)
  const problems = () => [...saveProblems(host, [])]
  expect(problems()).toEqual(['附件合同未上传'])
  store.mockResolvedValue(stored('1'))
  await lower.pick([file('a.txt')])
  // The file was picked in the lower control, yet it fills the upper one and meets its demand, as
  // the list belongs to the class.
  expect([names(upper), problems()]).toEqual([['a.txt'], []])
  vi.mocked(confirm).mockResolvedValue(true)
  await upper.remove(first(upper.fileList))
  expect([names(lower), problems()]).toEqual([[], ['附件合同未上传']])

  await lower.pick([file('b.txt')])
  store.mockRejectedValueOnce(new Error('断开'))
  await upper.pick([file('lost.txt')])
  // b.txt meets the demand of the class, so only the failed file is left to complain about.
  expect(problems()).toEqual([expect.stringContaining('lost.txt')])
  // A failed file counts for the control in which it was picked. With that one hidden, the save is
  // free again.
  hide(host, [upper.config])
  expect(problems()).toEqual([])
})

test('a file in a line is none of the class that the head demands', async () => {
  const checks = { checkValidate: () => true, headitems: {}, formError: [] }
  const shared = { classcode: 'c', classname: '合同' }
  const { host } = await controlOf({ ...shared, notempty: true }, {}, checks)
  // The row makes this a control in a line. It has the class code of the head, but its files must
  // not get into the "data" of the head's rule, or the demand there would pass for met.
  const { upload: inLine } = await placeIn(host, shared, { row: {}, modelValue: 'line' })
  store.mockResolvedValueOnce(stored('1'))
  await inLine.pick([file('a.txt')])
  expect(names(inLine)).toEqual(['a.txt'])
  expect(host.attachment.att_c).not.toHaveProperty('data', inLine.fileList)
  expect([...saveProblems(host, [])]).toEqual(['附件合同未上传'])
})

test('a line gets its key with the first file, and keeps those that failed before', async () => {
  const { upload, props } = await controlOf({}, { row: {} })
  store.mockRejectedValueOnce(new Error('断开'))
  await upload.pick([file('a.txt')])
  // The key was made for the upload, but the line gets it only when a file has arrived.
  expect(props.modelValue).toBe('')
  // That of another class of the line has arrived.
  props.modelValue = first(upload.sending).key
  await settled()
  store.mockResolvedValueOnce(stored('1'))
  await upload.retry(first(upload.sending))
  expect([names(upload), props.modelValue]).toEqual([['a.txt'], upload.ownKey()])
})

test('a save waits for the file of a line that a script copies meanwhile, and both have its key', async () => {
  const line = { sys_zolvaguid: 'a' }
  const { host, upload, props } = await controlOf({}, { row: line })
  store.mockImplementationOnce(async () => {
    await settled()
    return stored('1')
  })
  const sent = upload.pick([file('a.txt')])
  // Read before the row is replaced, to prove that the copy goes on with the same key.
  const key = upload.ownKey()
  const copy = { ...line }
  // isOwn() asks rowNow() which row has taken the place of the one a file was picked in. Without
  // this note the file under way would belong to no control, and the save would not see it.
  recogniseCopies(new Set([copy]), new Set([line]))
  props.row = copy
  // Holds the copy alone, so unsentFiles() can find the upload only by way of the row that it
  // replaced.
  const body = { name: 'lines', grid: undefined, isSent: true, rows: [], deleted: [], all: [copy] }
  expect([unsentFiles(host, [body]).length, upload.sending.length, upload.ownKey()]).toEqual([1, 1, key])
  await sent
  expect([names(upload), props.modelValue]).toEqual([['a.txt'], key])
})

test('scripts run as the control; a broken one leaves the guard of removals in place', async () => {
  const config = {
    name: 'files',
    options: { multiple: true },
    uploadevent: 'this is no script',
    beforedelevent: "return file.name !== 'kept'",
    delevent: "this.form.data.cmemo = [file.name, fileList.length].join(' ')",
  }
  call.mockResolvedValueOnce(listed('gone', 'kept'))
  const { upload, host } = await controlOf({}, { config, modelValue: 'one' })
  // The broken script is reported when the control is made, before any file is picked. The two
  // others must work all the same.
  expect(vi.mocked(alertBox).mock.lastCall?.[0]).toMatch('挂载附件[files]上传后事件出错:')
  vi.mocked(confirm).mockResolvedValue(true)
  for (const entry of [...upload.fileList]) await upload.remove(entry)
  // The guard returns false for "kept". The script after a removal ran once, when one file was
  // left, hence "gone 1".
  expect([names(upload), host.data.cmemo]).toEqual([['kept'], 'gone 1'])
})

test.each<[string, Partial<UploadProps>, Partial<FormHost>, boolean]>([
  ['its form is locked', { formlock: true }, {}, true],
  ['a designer shows it', { bdev: true }, {}, true],
  ['an approver only reads', {}, { isapproving: true, vostate: 'browse' }, true],
  ['an approver edits', { formlock: true }, { isapproving: true, vostate: 'edit' }, false],
  ['it belongs to the approval', { myvoucherno: '7' }, { isapproving: true, vostate: 'browse' }, false],
])('when %s', async (_, given, members, isReadOnly) => {
  const { upload } = await controlOf({}, given, members)
  expect(upload.isReadOnly).toBe(isReadOnly)
  // A control that is read-only returns from pick() before anything is sent, so counting the
  // uploads checks the flag by its effect.
  await upload.pick([file('a.txt')])
  expect(store.mock.calls.length).toBe(isReadOnly ? 0 : 1)
})

test('an approver takes back only files of their own', async () => {
  call.mockResolvedValueOnce({
    bsuc: true,
    result: ['李四', '张三'].map((maker) => ({ fileid: maker, filename: maker, maker })),
  })
  const members = { isapproving: true, vostate: 'edit', loginInfo: { loginName: '张三' } }
  const { upload } = await controlOf({}, { modelValue: 'one' }, members as Partial<FormHost>)
  // mayRemove is handed to map() bare, so it has to work without its object.
  expect(upload.fileList.map(upload.mayRemove)).toEqual([false, true])
})

test('the phone app hands over what it has uploaded', async () => {
  vi.mocked(environment.uploadtype).mockReturnValue('app')
  const { upload } = await controlOf({}, {}, { ismobile: true })
  // The reply is no strict JSON: its keys have no quotes and its texts single ones. It has to be
  // understood all the same, while a page of HTML ends in the general message.
  upload.getAppFiles("{bsuc:true,result:[{filename:'1.png',fileid:'1'}]}")
  upload.getAppFiles("{bsuc:false,msg:'空间不足'}")
  upload.getAppFiles('<html>502 Bad Gateway</html>')
  expect(names(upload)).toEqual(['1.png'])
  expect(toasts()).toEqual([
    ['warning', '空间不足'],
    ['warning', '文件上传失败'],
  ])
})

/**
 * The app reaches a control through a global object, whose name the request gives it as "keyobj".
 */
const receiverAt = (name: string) => Reflect.get(window, name) as AppFileReceiver

/** Has the phone app asked for pictures, and plays it. */
function askApp(upload: Upload) {
  const post = vi.spyOn(bridge, 'post').mockReturnValue()
  upload.doAppUpload('photo')
  const { data } = JSON.parse(String(post.mock.lastCall?.[0])) as { data: AppUploadRequest }
  const app = receiverAt(data.keyobj)
  // The id ties an answer to a photo that was announced by takeChosen(). Called without one, it
  // plays an app that announces nothing.
  return { data, app, arrive: (id?: string) => app.getAppFiles(JSON.stringify(stored('1')), id) }
}

const single = { config: { name: 'files', field: 'cfile', options: {} }, field: 'cfile' }
const photo = { id: 'one', name: 'photo.jpg' }

test('a save waits for a photo of the phone app, also when its control has left the page', async () => {
  vi.mocked(environment.uploadtype).mockReturnValue('app')
  const { upload, props, host, close } = await controlOf({}, single, { ismobile: true })
  const { data, app, arrive } = askApp(upload)
  app.takeChosen([photo])
  // The announced photo already takes the only place of the field, although nothing has arrived
  // yet.
  expect([data.count, upload.isOpen, upload.sending.map((sent) => sent.file.name)]).toEqual([
    1,
    false,
    ['photo.jpg'],
  ])
  const saved = host.pending.settled().then((wholeness) => [wholeness, props.modelValue])
  // The receiver must outlive its control: the answer comes afterwards, and still has to reach the
  // field and let the save go on.
  close()
  await settled()
  arrive('one')
  expect(await saved).toEqual(['whole', upload.singlekey])
  expect(data.url).toContain(encodeURIComponent(encode(upload.singlekey)))
})

test('a save waits for a video that a script has had taken, also when its control has left the page', async () => {
  const config = { ...single.config, key: 'video' }
  const { upload, props, host, close } = await controlOf({}, { ...single, config }, { ismobile: true })
  // Nothing was asked for through doAppUpload() here. The receiver stands ready under a name made
  // of "upload_" and the key of the config.
  receiverAt('upload_video').takeChosen([{ id: 'video', name: 'video.mp4' }])
  const saved = host.pending.settled().then(() => props.modelValue)
  close()
  await settled()
  receiverAt('upload_video').getAppFiles(JSON.stringify(stored('1')), 'video')
  expect(await saved).toBe(upload.singlekey)
})

test('a photo that the server refuses holds back the save that waits, and each one after it', async () => {
  vi.mocked(environment.uploadtype).mockReturnValue('app')
  const checks = { checkValidate: () => true, headitems: {}, formError: [] }
  const { upload, host } = await controlOf({}, single, { ismobile: true, ...checks })
  const { app } = askApp(upload)
  app.takeChosen([photo])
  const saved = host.pending.settled()
  await settled()
  app.getAppFiles('{"bsuc":false,"msg":"文件太大"}', 'one')
  // The wait ends with "rejected" instead of throwing. The failed photo then shows up as a problem
  // of each later save, until it is dismissed.
  expect(await saved).toBe('rejected')
  expect([...saveProblems(host, [])]).toEqual([expect.stringContaining('photo.jpg')])
  await upload.dismiss(first(upload.sending))
  expect([...saveProblems(host, [])]).toEqual([])
})

test('a photo that its user has given up in the phone app leaves its field open, and holds back no save', async () => {
  vi.mocked(environment.uploadtype).mockReturnValue('app')
  const { upload, host } = await controlOf({}, single, { ismobile: true })
  const { app } = askApp(upload)
  app.takeChosen([photo])
  const saved = host.pending.settled()
  await settled()
  // "givenup" tells this from a failure: the photo is dropped without a warning, and the field can
  // take another one.
  app.getAppFiles('{"bsuc":false,"msg":"断开","givenup":true}', 'one')
  expect([await saved, upload.isOpen, toasts()]).toEqual(['whole', true, []])
})

test.each(['told', 'an older app'])(
  'a photo for a record that was left is in no other one: %s',
  async (how) => {
    vi.mocked(environment.uploadtype).mockReturnValue('app')
    const { upload, props, host } = await controlOf({}, single, { ismobile: true })
    const { app, arrive } = askApp(upload)
    if (how === 'told') app.takeChosen([photo])
    // The record is left before the answer comes. With an id or without, the photo must not get
    // into the new record, and the server is told that nobody wants it.
    Object.assign(host, { fileedits: noFileEdits() })
    arrive(how === 'told' ? 'one' : undefined)
    await settled()
    expect([props.modelValue, upload.fileList, upload.sending, toasts().length]).toEqual(['', [], [], 1])
    expect(call.mock.lastCall?.[0]).toBe('sysrun_calloffupload')
  },
)

test('a field that holds its picture itself takes it from the browser, also in the phone app', async () => {
  vi.mocked(environment.uploadtype).mockReturnValue('app')
  // These options replace those of the shared config. Without "multiple", base64 makes the field
  // hold the picture itself.
  const config = { ...single.config, options: { base64: true } }
  const { upload } = await controlOf({}, { ...single, config }, { ismobile: true })
  expect(upload.path).toBe('')
})
