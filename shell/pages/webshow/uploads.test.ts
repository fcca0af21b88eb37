// @vitest-environment happy-dom
import '@shell/lib/test-settings'
import { effectScope } from 'vue'
import { expect, test, vi } from 'vitest'
import { device } from '@shell/device'
import { isConnected } from '@shell/lib/connection'
import { beginSession, takePassword } from '@shell/lib/sign-in'
import { store } from '@shell/lib/storage'
import { followKeptFiles } from './kept-files'
import { useUploads } from './uploads'

// Plays the phone with spies for its network, file transfer and store of kept files. A test sets
// what the server answers, lets fake time pass, and compares what the page was told through
// `answer`, what still waits in `uploads` and what is left in `kept`. Mocks, session and one view
// are shared, so order matters: calls stay counted until they are cleared, and the last test but
// one closes the shared view.
vi.mock('vant', () => ({ showNotify: vi.fn() }))
vi.useFakeTimers()
vi.spyOn(console, 'warn').mockReturnValue()
vi.spyOn(device.files, 'nameOf').mockImplementation((path) => path)
const release = vi.spyOn(device.files, 'release').mockReturnValue()
const request = vi.spyOn(device.net, 'request')
const upload = vi.spyOn(device.files, 'upload')
/**
 * Plays the phone's store, from name to path. It outlives a view, as files do that are sent
 * without their page.
 */
const kept = new Map<string, string>()
vi.spyOn(device.files, 'keep').mockImplementation(async (name, path) => void kept.set(name, path))
vi.spyOn(device.files, 'findKept').mockImplementation(async (name) => kept.get(name))
vi.spyOn(device.files, 'drop').mockImplementation(async (name) => void kept.delete(name))

const askToSignIn = vi.fn()
/**
 * `useUploads` lets go of its files when its scope is disposed, so each view gets a scope of its
 * own, and `close` stands for the end of the page.
 */
const openView = (scope = effectScope()) => ({
  ...(scope.run(() => useUploads(askToSignIn)) as ReturnType<typeof useUploads>),
  close: () => scope.stop(),
})
const { uploads, uploadFor, giveUp, close } = openView()
const answer = vi.fn(async () => undefined)
/**
 * A call is object, member, arguments: answer('upload_1', 'getAppFiles', [text, id]) gives [text,
 * id] for 'getAppFiles'.
 */
const callsOf = (member: string) =>
  (answer.mock.calls as unknown[][]).flatMap((call) => (call[1] === member ? [call[2] as unknown[]] : []))
const answers = () => callsOf('getAppFiles').map(([text]) => text)
const url = 'https://server/save'
const photoFor = (address: string, ...paths: string[]) =>
  uploadFor({ url: address, keyobj: 'upload_1' }, paths, answer)
store('hosturl', 'https://server/')
beginSession('li', 'secret', true)

test('pictures arrive one by one; the others wait for the connection, and a refused one is named', async () => {
  request.mockRejectedValue(new Error('offline'))
  let isThere = false
  upload.mockImplementation(async (_, path) => {
    if (path === '1.jpg') return '{"bsuc":true}'
    if (isThere) return '{"bsuc":false,"msg":"文件太大"}'
    throw new Error('offline')
  })
  const all = photoFor(url, '1.jpg', '2.jpg')
  await vi.advanceTimersByTimeAsync(60_000)
  expect([uploads.map(({ file }) => file.name), isConnected.value]).toEqual([['2.jpg'], false])
  // The page knows from the first moment for what it has to wait, and which of them has come.
  const [[chosen]] = callsOf('takeChosen') as [[{ id: string; name: string }[]]]
  expect(chosen.map(({ name }) => name)).toEqual(['1.jpg', '2.jpg'])
  expect(callsOf('getAppFiles')).toEqual([['{"bsuc":true}', chosen[0]?.id]])
  isThere = true
  request.mockResolvedValue({ status: 200, body: '' })
  await vi.advanceTimersByTimeAsync(3000)
  await all
  expect(answers()).toEqual(['{"bsuc":true}', '{"bsuc":false,"msg":"2.jpg：文件太大"}'])
  // One release for each file as it ends, not one for both. The list counts from the start, so no
  // test that releases files may come before this one.
  expect(release.mock.calls).toEqual([[['1.jpg']], [['2.jpg']]])
})

test('the token goes to the own server alone, and a session that has ended is renewed once', async () => {
  answer.mockClear()
  upload.mockReset().mockResolvedValue('{"bsuc":false,"nosession":true,"msg":"请重新登录"}')
  request.mockResolvedValue({ status: 200, body: '{"bsuc":true,"info":"new"}' })
  void photoFor(url, '1.jpg')
  await vi.advanceTimersByTimeAsync(10)
  const [first, second] = upload.mock.calls.map(([, , options]) => options?.headers?.token)
  // Ten milliseconds are less than the pause of 3000 between tries, so the second upload still
  // belongs to the first try, with a renewed token.
  expect([upload.mock.calls.length, first === second]).toEqual([2, false])
  await vi.advanceTimersByTimeAsync(60_000)
  // The refusal goes on, so after three tries the file waits for a decision. False ends it, and
  // the answer carries `givenup`.
  uploads[0]?.decide?.(false)
  await vi.advanceTimersByTimeAsync(10)
  expect(answers()).toEqual(['{"bsuc":false,"msg":"1.jpg：请重新登录","givenup":true}'])
  // The address begins like that of the own server but differs where that has its slash, so it
  // must get no token.
  await photoFor('https://server.evil/save', '1.jpg')
  expect(upload.mock.lastCall?.[2]?.headers).toBeUndefined()
})

test('a photo waits for its user, whose password is another one by now', async () => {
  answer.mockClear()
  const refusal = '{"bsuc":false,"nosession":true,"msg":"请重新登录"}'
  upload.mockReset().mockResolvedValue(refusal)
  request.mockResolvedValue({ status: 200, body: '{"bsuc":false,"msg":"用户名或密码错误"}' })
  void photoFor(url, '1.jpg')
  await vi.advanceTimersByTimeAsync(60_000)
  // No answer, one file waiting, one question: the wait for the sign-in counts no tries, so a
  // whole minute adds no second question.
  expect([answers(), uploads.length, askToSignIn.mock.calls.length]).toEqual([[], 1, 1])
  upload.mockResolvedValueOnce(refusal).mockResolvedValue('{"bsuc":true}')
  request.mockResolvedValue({ status: 200, body: '{"bsuc":true,"info":"new"}' })
  await takePassword('changed')
  await vi.advanceTimersByTimeAsync(10)
  expect(answers()).toEqual(['{"bsuc":true}'])
})

test('a fault of the server that passes costs no photo, whether its page is open or not', async () => {
  const fault = '{"bsuc":false,"undecided":true,"msg":"服务器处理失败，请稍后再试"}'
  answer.mockClear()
  upload.mockReset().mockResolvedValueOnce(fault)
  upload.mockResolvedValueOnce('{"statusCode":503,"error":"Service Unavailable"}')
  upload.mockResolvedValue('{"bsuc":true}')
  void photoFor(url, '1.jpg')
  // Two faults cost two pauses of 3000 ms, and the third try arrives before the user would be
  // asked.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(answers()).toEqual(['{"bsuc":true}'])

  upload.mockReset().mockResolvedValue(fault)
  const view = openView()
  void view.uploadFor({ url, keyobj: 'upload_1' }, ['2.jpg'], answer)
  await vi.advanceTimersByTimeAsync(10)
  // The file has no `end` yet, so closing the view only gives up the claim on it and leaves it in
  // `kept`.
  view.close()
  followKeptFiles()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(kept.size).toBe(1)
  upload.mockResolvedValue('{"bsuc":true}')
  await vi.advanceTimersByTimeAsync(600_000)
  expect(kept.size).toBe(0)
})

test('a file that arrives when its user has stayed after all is kept', async () => {
  request.mockClear()
  upload.mockReset().mockImplementation(() => {
    // Marks the file as given up while it is on its way. The success that follows sets `end` back
    // to 'decided', so `leave` drops the kept copy and calls nothing off.
    giveUp()
    return Promise.resolve('{"bsuc":true}')
  })
  await photoFor(url, '1.jpg')
  await vi.advanceTimersByTimeAsync(10)
  expect(request.mock.calls.filter(([, address]) => address.includes('calloffupload'))).toEqual([])
})

test('what does not arrive is offered again, and goes when the user leaves without it', async () => {
  answer.mockClear()
  upload.mockReset().mockResolvedValue('<html>502 Bad Gateway</html>')
  void photoFor(url, '1.jpg', '2.jpg')
  await vi.advanceTimersByTimeAsync(60_000)
  upload.mockResolvedValue('{"bsuc":true}')
  // A file that was just asked about skips the pause, so 10 ms are enough for it to arrive.
  uploads[0]?.decide?.(true)
  await vi.advanceTimersByTimeAsync(10)
  request.mockClear().mockResolvedValue({ status: 502, body: '' })
  expect(answers()).toEqual(['{"bsuc":true}'])
  expect(uploads.map(({ file }) => file.name)).toEqual(['2.jpg'])
  giveUp()
  close()
  expect(release).toHaveBeenLastCalledWith(['2.jpg'])
  await vi.advanceTimersByTimeAsync(10)
  // It may have arrived. Until the server has heard that nobody wants it, the phone remembers that.
  const calledOff = () => request.mock.calls.filter(([, address]) => address.includes('calloffupload')).length
  expect([calledOff(), kept.size]).toEqual([1, 1])
  request.mockResolvedValue({ status: 200, body: '{"bsuc":true,"info":"new"}' })
  upload.mockClear()
  followKeptFiles()
  await vi.advanceTimersByTimeAsync(20_000)
  // The second call-off succeeds, which empties the store. Nothing may be uploaded: the file was
  // remembered only to be called off.
  expect([calledOff(), kept.size, upload.mock.calls]).toEqual([2, 0, []])
})

test('what waits when the app is closed is sent later, under the same name, for its own user', async () => {
  answer.mockClear()
  upload.mockReset().mockRejectedValue(new Error('offline'))
  const view = openView()
  void view.uploadFor({ url, keyobj: 'upload_1' }, ['1.jpg'], answer)
  followKeptFiles()
  await vi.advanceTimersByTimeAsync(60_000)
  // The page that it is for goes on with it alone.
  const names = () => upload.mock.calls.map(([, , options]) => options?.fields?.uploadid)
  expect(upload.mock.calls.filter(([, , options]) => options?.fields?.late)).toEqual([])
  view.close()
  beginSession('wang', 'secret', true)
  upload.mockClear().mockResolvedValue('{"bsuc":true}')
  await vi.advanceTimersByTimeAsync(60_000)
  expect([names(), kept.size]).toEqual([[], 1])

  beginSession('li', 'secret', true)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(upload.mock.calls.map(([address, path]) => [address, path])).toEqual([[url, '1.jpg']])
  // Sent and dropped from the store, while the page that has gone is told nothing.
  expect([...kept.keys(), ...answers()]).toEqual([])
})
