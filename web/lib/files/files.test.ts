// @vitest-environment happy-dom
import '../test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { transport } from '../request/transport'
import { callOffUpload, completingReply, uploadChunks, uploadFile } from './index'

// The rest of the module stays real; only the sending itself is replaced.
vi.mock('../request/transport', async (original) => ({ ...(await original()), transport: vi.fn() }))

const address = 'http://server/plat/sysrun_savefile'
/**
 * The size of a full chunk: 10 × 1024 × 1024 bytes.
 */
const mib10 = 10_485_760
const stored = { bsuc: true, result: [{ filename: '1.bin' }] }
const answer = vi.fn()

window.clientType = 'core'

beforeEach(() => {
  answer.mockReset()
  // The form is turned into a plain record, so `answer` sees the fields by name and the headers
  // second. When `answer` rejects, the request fails just as a lost connection would make it.
  vi.mocked(transport).mockImplementation(async ({ body, headers }) => ({
    data: await answer(Object.fromEntries(body as FormData), headers),
    status: 200,
    headers: {},
  }))
})

const fileOf = (size: number) => new File([new Uint8Array(size)], '订单.bin')
const upload = (file: File) => uploadChunks(address, { fileName: file.name, file, guid: 'g', atttype: '' })

// An empty file sends no request at all, and a single byte over the limit makes a second chunk of
// size 1.
test.each([
  [0, []],
  [mib10, [mib10]],
  [mib10 + 1, [mib10, 1]],
])('a file of %i bytes', async (size, sizes) => {
  answer.mockImplementation(({ chunk }) => Number(chunk))
  // Every reply is the number of its chunk, so this shows that numbers start at 0 and that results
  // keep the order of the chunks: [0, 1] for two.
  expect(await upload(fileOf(size))).toEqual([...sizes.keys()])
  const sent = answer.mock.calls.map(([fields]) => fields)
  expect(sent.map(({ chunkinfo }) => chunkinfo.size)).toEqual(sizes)
  for (const fields of sent) {
    // Form fields arrive as text, so the count is compared as a string.
    expect(fields).toMatchObject({ guid: 'g', filename: '订单.bin', chunks: String(sizes.length) })
  }
})

test('1600 chunks are the limit', async () => {
  const file = fileOf(0)
  // Only the size is pretended, which spares the test 16,777,216,000 bytes of memory. One byte
  // more would need chunk 1601 and is refused.
  const size = vi.spyOn(file, 'size', 'get').mockReturnValue(1600 * mib10)
  expect(await upload(file)).toHaveLength(1600)
  size.mockReturnValue(1600 * mib10 + 1)
  await expect(upload(file)).rejects.toThrow('文件不能超过16G')
})

test('a lost chunk gives the error as the result, and the reader throws it', async () => {
  answer.mockResolvedValueOnce(stored).mockRejectedValueOnce(new Error('断开'))
  // `uploadChunks` resolves even when a chunk is lost. Whoever calls it must pass the result to
  // `completingReply`, or the failure goes unnoticed.
  const result = await upload(fileOf(mib10 + 1))
  expect(result).toBeInstanceOf(Error)
  expect(() => completingReply(result)).toThrow('断开')
})

test('the completing reply may come from any chunk', () => {
  const imported = { bsuc: true, comp: 1, result: [{ name: 'a' }] }
  // A reply completes the upload when its `result` has entries; success alone or an empty list
  // does not.
  expect(completingReply([{ bsuc: true }, stored, { bsuc: true, result: [] }])).toBe(stored)
  expect(completingReply([{ bsuc: true }, imported])).toBe(imported)
  // One refused chunk outweighs a completing reply that came before it.
  expect(() => completingReply([stored, { bsuc: false, msg: '空间不足' }])).toThrow('空间不足')
  expect(() => completingReply([{ bsuc: true }])).toThrow('文件上传未完成')
})

test('uploads of the client carry the session token, whole or in chunks', async () => {
  answer.mockResolvedValue(stored)
  expect(await uploadFile(address, fileOf(3))).toEqual(stored)
  // The limit is inclusive: a file of 3 bytes is already sent in chunks when `chunkedFrom` is 3.
  expect(await uploadFile(address, fileOf(3), { chunkedFrom: 3 })).toEqual(stored)
  const [token, uploadid] = [expect.any(String), expect.stringMatching(/.{36}/)]
  expect(answer.mock.calls).toMatchObject([
    [{ filename: '订单.bin', atttype: '', uploadid }, { token }],
    [{ filename: '订单.bin', chunks: '1', uploadid }, { token }],
  ])
  // A page of text in place of a record counts as a failed upload, although the request itself
  // succeeded.
  answer.mockResolvedValue('<html>')
  await expect(uploadFile(address, fileOf(3))).rejects.toThrow('文件上传失败')
})

test.each(['core', 'framework'])('an upload is called off by its name in the edition %s', async (edition) => {
  window.clientType = edition
  // This replaces the implementation set before each test, which would try to read the body as a
  // form.
  vi.mocked(transport).mockResolvedValue({ data: { bsuc: true }, status: 200, headers: {} })
  await callOffUpload('u')
  // Only the operation is compared, since the address around it differs between the editions.
  expect(vi.mocked(transport).mock.lastCall?.[0].url).toContain('sysrun_calloffupload')
})
