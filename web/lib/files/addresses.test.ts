// @vitest-environment happy-dom
import '../test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { decode } from '../encoding'
import { server } from '../server'
import { archiveAddress, officeAddress, streamAddress, uploadAddress, type Storage } from './addresses'

vi.mock('../server', () => ({ server: vi.fn() }))

/**
 * The addresses depend on `edition`, which they read from `server()` at every call, so a test can
 * switch editions midway.
 */
const inEdition = (edition: 'core' | 'framework') =>
  vi.mocked(server).mockReturnValue({ baseUrl: 'http://s/', clientType: edition, edition })
beforeEach(() => void inEdition('core'))

/**
 * An unescaped `&` in the name would end the query value early, so each expected address must show
 * it as `%26`.
 */
const file = { filename: '1&2.pdf', fileid: '7' }
const handler = 'http://s/sysplat/dataget/data.ashx?type='

// Each row gives the changes to the storage, then the address in the core and in the framework
// edition. For local files core asks by `fileid`, the framework by folder and name, with `files`
// for an empty folder. The route ' r ' is trimmed and appears in core alone, and the slash in
// 'a/b' becomes `%2F` so that the folder stays one part of the path.
test.each<[string, Partial<Storage>, string, string]>([
  ['local', {}, 'http://s/file/GetAttFile?fileid=7', 'http://s/sysplat/dataget/files/1%262.pdf'],
  [
    'in a folder',
    { atttype: 'a/b', route: ' r ' },
    'http://s/file/GetAttFile/r?fileid=7',
    'http://s/sysplat/dataget/a%2Fb/1%262.pdf',
  ],
  [
    'on a file server',
    { onFileServer: true, atttype: 'a' },
    'http://s/file/GetPDF?path=&name=1%262.pdf&atttype=a',
    `${handler}sysrun_getpdf&path=&name=1%262.pdf`,
  ],
])('a file %s', (_, more, core, framework) => {
  const storage = { onFileServer: false, atttype: '', route: '', ...more }
  expect(streamAddress(file, storage)).toBe(core)
  inEdition('framework')
  expect(streamAddress(file, storage)).toBe(framework)
})

// The folder is the exception: it is only escaped for the address, so the server reads it without
// decoding.
test('values of uploads travel encoded, whatever is in them', () => {
  const place = {
    key: 'k&1',
    attclass: '合同',
    ocrtype: '',
    vo: 'order',
    field: '',
    atttype: 'a b',
    invoicetype: '',
  }
  const read = (address: string) => {
    // `searchParams` has already undone the percent signs, so `decode` gets exactly what `encode`
    // returned.
    const { pathname, searchParams } = new URL(address)
    const [key, attclass, folder] = ['key', 'attclass', 'atttype'].map((name) => searchParams.get(name) ?? '')
    return [pathname, searchParams.get('type'), decode(key), decode(attclass), folder]
  }
  const values = ['k&1', '合同', 'a b']
  expect(read(uploadAddress('sysrun_savefile', place, 'r'))).toEqual([
    '/plat/sysrun_savefile/r',
    null,
    ...values,
  ])
  // Here the operation and its route travel together in `type`; in core they are the end of the
  // path and `type` is absent, hence the null above.
  inEdition('framework')
  expect(read(uploadAddress('sysrun_savefile', place, 'r'))).toEqual([
    '/sysplat/dataget/data.ashx',
    'sysrun_savefile/r',
    ...values,
  ])
})

test('pages and archives of the server', () => {
  const storage = { onFileServer: false, atttype: '', route: '' }
  // An empty folder is still named in the query, with nothing after the equals sign.
  expect(officeAddress('doc', 'a.docx', storage)).toBe('http://s/file/showoffice?path=&name=a.docx&atttype=')
  expect(archiveAddress('k', 'c', '')).toBe('http://s/file/batchattachmentdownload?keyid=k&classcode=c')
  inEdition('framework')
  // Kind and path are joined by `&` and encoded as one value. The file name goes in unescaped, as
  // the encoding covers its `&` too.
  const para = new URL(officeAddress('doc', 'a&b.docx', storage)).searchParams.get('para') ?? ''
  expect(decode(para)).toBe('doc&sysplat/dataget/files/a&b.docx')
})
