// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { h, nextTick } from 'vue'
import type { AppFileReceiver, AppUploadRequest } from '@common/bridge'
import type { ControlDescriptor } from '@common/design'
import { bridge } from '@/lib/bridge'
import type { Row } from '@/components/host'
import { edits } from '@/components/host/edits'
import { saveProblems } from '@/components/host/record/checks'
import { bodiesToSave } from '@/components/host/record/request'
import { uploadsOf } from '@/components/host/record/uploads'
import { rules } from '@/components/host/rules'
import { fakeHost } from '@/components/host/testing'
import type { Upload } from '@/components/widgets/zolvaupload/upload'
import FormItem from '../../FormItem.vue'
import { show } from '../../item/testing'

vi.mock('@/lib/messages')
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  // A key is answered with one file of the same name. Only `gone`, or no key at all, finds
  // nothing, which lets a test choose between a file that exists and one that is lost.
  callOperation: async (_name: string, { key = 'gone' }) => ({
    bsuc: true,
    result: key === 'gone' ? [] : [{ filename: key, fileid: key }],
  }),
}))
vi.mock('@/lib/files', async (original) => ({
  ...(await original()),
  // Each upload succeeds and returns the file `a`.
  uploadFile: async () => ({ bsuc: true, result: [{ filename: 'a.txt', fileid: 'a' }] }),
}))
// Inputs and focus left over from an earlier test would disturb the next one.
beforeEach(() => (document.body.innerHTML = ''))

/**
 * What is passed in `more` wins over the plain text input.
 */
const input = (field: string, more: ControlDescriptor = {}): ControlDescriptor => ({
  ...{ type: 'text', key: field, name: field, field, title: field },
  ...more,
})

/** Two lines in a card, between two fields of the head. */
async function open(cols: ControlDescriptor[], type = 'card', more: string[] = []) {
  const host = fakeHost([edits, rules], { ismobile: false, isapproving: false, formlock: false })
  // The head has a field of the same name with two decimals, so a rounded value shows which of the
  // two was used.
  const hours = { field: 'hours', dbtype: '数字', precision: 4 }
  const texts = ['what', 'file', 'code', 'place', ...more].map((field) => [field, { field }])
  const items = { hours, ...(Object.fromEntries(texts) as object) }
  host.voucherinfo.bodys = ['steps']
  host.bodyitems.steps = { type: 'datamodel', dscode: '', items }
  host.headitems.hours = { field: 'hours', title: '', type: 'string', dbtype: 'number', precision: 2 }
  // Both lines start blank, which matters wherever a test asks whether somebody has begun a line.
  host.data.steps = [{}, {}]
  const card = { type, key: 'card', name: 'card', databind: 1, datasource: 'steps', cols }
  host.controls.list = [input('before'), card, input('after')]
  const page = show(host, () => host.controls.list.map((config) => h(FormItem, { config })), {})
  await host.whenReady()
  return { host, page, lines: host.data.steps as Row[] }
}

test('Enter leads through one line after the other, and on behind the last', async () => {
  const { host, page, lines } = await open([
    input('what'),
    input('locked', { options: { locked: 1 } }),
    input('hours', { type: 'number', options: { precision: 0 } }),
  ])
  // There are eight inputs: 0 before the card, 1 to 3 in the first line, 4 to 6 in the second, and
  // 7 behind it.
  const inputs = [...page.querySelectorAll('input')]
  inputs[0]?.focus()
  const visited = ['', 'wash', '1.23456', 'feed', '2', ''].map((text) => {
    const at = document.activeElement as HTMLInputElement
    if (text) at.value = text
    // An empty text stands for pressing Enter without typing anything.
    for (const name of text ? ['input', 'change'] : []) at.dispatchEvent(new Event(name, { bubbles: true }))
    at.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
    return inputs.indexOf(at)
  })
  // The locked inputs 2 and 5 are skipped.
  expect(visited).toEqual([0, 1, 3, 4, 6, 7])
  // With the decimals of the line's own field.
  expect(lines).toMatchObject([
    { what: 'wash', hours: 1.2346 },
    { what: 'feed', hours: 2 },
  ])
  // What was typed into a line must not end up in the head.
  expect(host.data.what).toBeUndefined()
})

test('each line answers for its own file', async () => {
  const options = { multiple: false, notempty: true }
  const { host, lines } = await open([input('file', { type: 'upload', options })])
  // Each line brings an upload of its own.
  await vi.waitFor(() => expect(uploadsOf(host)).toHaveLength(2))
  // `saveProblems` is a generator, and spreading it collects all problems at the time of the call.
  const problems = () => [
    ...saveProblems(host, [
      {
        ...{ name: 'steps', grid: undefined, isSent: true, deleted: [], all: lines },
        rows: lines.map((row, place) => ({ row, place, sent: row })),
      },
    ]),
  ]
  expect(problems()).toEqual(['第1行附件file未上传', '第2行附件file未上传'])
  Object.assign(lines[0] ?? {}, { file: 'a' })
  expect(problems()).toEqual(['第2行附件file未上传'])
  Object.assign(lines[1] ?? {}, { file: 'gone' })
  // The lookup of the files takes a moment, so the line counts as lacking its file only once the
  // empty answer is in.
  await vi.waitFor(() => expect(uploadsOf(host)[1]?.lacks?.('gone')).toBe(true))
  expect(problems()).toEqual(['第2行附件file未上传'])
  Object.assign(lines[1] ?? {}, { file: 'b' })
  const [{ config } = {}] = uploadsOf(host)
  // Both lines have a file now, but an upload that failed still holds up the save.
  host.fileedits.sending = [
    { id: '', file: { name: 'c.png' }, fault: '上传失败', config: config ?? {}, row: lines[0] },
  ]
  expect(problems()).toEqual(['附件“c.png”没有上传成功，请先重新上传或移除'])
  // The failed upload belongs to the first line and stops counting when that line goes; the
  // remaining one has its file `b`.
  lines.shift()
  await vi.waitFor(() => expect(problems()).toEqual([]))
})

test.each(['card', 'repeat'])(
  'what a %s demands holds for each line that somebody has begun',
  async (type) => {
    const { host, page, lines } = await open(
      [
        input('what', { options: { required: 1 } }),
        input('code', { regex: '^\\d+$' }),
        input('place', { options: { required: 1 }, visibleformula: "return this.formdata.what !== 'rest'" }),
      ],
      type,
    )
    host.vostate = 'edit'
    await nextTick()
    // Two required fields in each of two lines. The place is visible as long as `what` isn't
    // `rest`.
    expect(page.querySelectorAll('.star')).toHaveLength(4)
    const problems = () => [...saveProblems(host, bodiesToSave(host))]
    // Nothing is demanded while both lines are blank.
    expect(problems()).toEqual([])
    // One value is enough to begin the second line, so its empty required fields now count too.
    // `A1` also fails the pattern, which allows digits only.
    Object.assign(lines[1] ?? {}, { code: 'A1' })
    expect(problems()).toEqual([
      '表体steps第2行[what]不能为空',
      '表体steps第2行[code]格式不正确',
      '表体steps第2行[place]不能为空',
    ])
    // A single step runs up to the first problem, and by then the focus is on the field concerned:
    // input 4, the first one of the second line.
    saveProblems(host, bodiesToSave(host)).next()
    expect([...page.querySelectorAll('input')].indexOf(document.activeElement as HTMLInputElement)).toBe(4)
    // Nobody is asked for what this line doesn't show.
    Object.assign(lines[1] ?? {}, { what: 'rest', code: '1' })
    // The formula has to hide the place before the problems are read again.
    await nextTick()
    expect(problems()).toEqual([])
  },
)

test('lines on other pages of a card answer for their files too, each class for itself', async () => {
  // The field is empty because files of several kinds hang on the line's `vofileid`, told apart by
  // their class.
  const classOf = (key: string, notempty: boolean) =>
    input('', { type: 'upload', key, title: key, options: { multiple: true, notempty, classcode: key } })
  const { host } = await open([classOf('photo', true), classOf('more', false)], 'card', ['vofileid'])
  // Two lines on the page with two classes each.
  await vi.waitFor(() => expect(uploadsOf(host)).toHaveLength(4))
  // The two lines added here have no controls on the page. The last one already has a key for its
  // files.
  const all = [...(host.data.steps as Row[]), {}, { vofileid: 'a' }]
  const rows = all.map((row, place) => ({ row, place, sent: row }))
  const problems = () => [
    ...saveProblems(host, [{ name: 'steps', grid: undefined, isSent: true, deleted: [], all, rows }]),
  ]
  // The first three lines lack a photo. The class `more` is optional and isn't mentioned.
  expect(problems()).toEqual([1, 2, 3].map((line) => `第${line}行附件photo未上传`))
  // The first match is the photo upload of the first line.
  const photo = uploadsOf(host).find(({ classCode }) => classCode === 'photo') as Upload
  await photo.pick([new File(['x'], 'a.txt')])
  await vi.waitFor(() => expect(problems()).toEqual([2, 3].map((line) => `第${line}行附件photo未上传`)))
})

test('a place for files makes no line to save of a blank one', async () => {
  const { host } = await open(
    [input('what'), input('', { type: 'upload', options: { multiple: true } })],
    'card',
    ['vofileid'],
  )
  await vi.waitFor(() => expect(uploadsOf(host)).toHaveLength(2))
  await nextTick()
  // Drawing the uploads alone must not make a blank line count as begun.
  expect(bodiesToSave(host).flatMap(({ rows }) => rows)).toEqual([])
  const [control] = uploadsOf(host) as Upload[]
  // The user may choose nothing in the phone app.
  vi.spyOn(bridge, 'post').mockReturnValue()
  control?.doAppUpload('photo')
  await nextTick()
  expect(bodiesToSave(host).flatMap(({ rows }) => rows)).toEqual([])
  await control?.pick([new File(['x'], 'a.txt')])
  // Only a file that was really picked makes the line one to save, and just the line it was picked
  // in.
  expect(bodiesToSave(host).map(({ rows }) => rows.map(({ place }) => place))).toEqual([[0]])
})

test('a photo of the phone app is in its line, also when that has left the page', async () => {
  const post = vi.spyOn(bridge, 'post').mockReturnValue()
  const { host, lines } = await open([input('file', { type: 'upload', options: { multiple: false } })])
  await vi.waitFor(() => expect(uploadsOf(host)).toHaveLength(2))
  const [, second] = uploadsOf(host) as Upload[]
  second?.doAppUpload('canmera')
  // The message to the app names the object on `window` through which the app reports back.
  const { data } = JSON.parse(String(post.mock.lastCall?.[0])) as { data: AppUploadRequest }
  const app = Reflect.get(window, data.keyobj) as AppFileReceiver
  app.takeChosen([{ id: 'a', name: 'photo.jpg' }])
  // The controls are taken away between the choice and the result, so the answer arrives when the
  // upload is no longer on the page.
  host.controls.list = []
  await vi.waitFor(() => expect(uploadsOf(host)).toHaveLength(0))
  app.getAppFiles('{"bsuc":true,"result":[{"filename":"a.jpg"}]}', 'a')
  // The host knows of the unfinished work, so the test can wait for it without the control.
  await host.pending.settled()
  // The line got the key of its file and the mark for the next save.
  expect(lines).toMatchObject([{}, { file: second?.singlekey, sys_zolvaflag: '1' }])
})

test('lines take no files that no save would keep', async () => {
  // No `vofileid` is passed here, so the lines have no field for the key of several files.
  const { page } = await open([input('', { type: 'upload', options: { multiple: true } })])
  await vi.waitFor(() => expect(page.textContent).toContain('明细行不能保存多文件附件'))
  expect(page.querySelector('[type=file]')).toBeNull()
})
