// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Edition } from '@common/addresses'
import { encode } from '@/lib/encoding'
import * as messages from '@/lib/messages'
import { server } from '@/lib/server'
import { formulaDialog } from './formula'
import type { FormHost } from './host'
import { previews } from './previews'
import type { GridHandle } from './registries'
import { fakeHost } from './testing'

vi.mock('@/lib/messages')

const formOf = (members: Partial<FormHost> = {}) =>
  fakeHost([previews, formulaDialog], { showDialog: vi.fn(), ...members })

/**
 * Kind and path travel as one parameter, encoded first by `encode` and then for the address.
 */
const office = (text: string) => 'officeshow.aspx?para=' + encodeURIComponent(encode(text))
const files = 'sysplat/dataget/files/'

beforeEach(() => void vi.clearAllMocks())

// A store type of "ftp" becomes the viewers' `onFileServer`. It moves a PDF from its plain stored
// address to a streamed one, but the text viewer ignores it, so `a.txt` on ftp is still fetched by
// `fileid`.
test.each<[Edition, string, string, string]>([
  ['core', 'local', '合同 1.docx', 'file/showoffice?path=&name=合同%201.docx&atttype='],
  ['core', 'ftp', 'a.pdf', 'file/GetPDF?path=&name=a.pdf&atttype='],
  ['core', 'ftp', 'a.txt', 'file/GetAttFile?fileid=7'],
  ['framework', 'local', 'a.doc', office(`doc&${files}a.doc`)],
  ['framework', 'ftp', 'a.xls', office('xls&sysrun_getfile&path=&name=a.xls&atttype=')],
  ['framework', 'ftp', 'a.pdf', 'sysplat/dataget/data.ashx?type=sysrun_getpdf&path=&name=a.pdf'],
  ['framework', 'local', 'http.pdf', files + 'http.pdf'],
])('on %s with %s files %s has its own viewer', (edition, storetype, name, address) => {
  server().edition = edition
  const host = formOf()
  host.storetype = storetype
  host.showPreview({ name, fileid: '7' })
  const src = 'http://server/' + address
  expect(host.showDialog).toHaveBeenCalledWith(expect.objectContaining({ id: name, src, reload: true }))
})

test('pictures open in the image viewer, unknown files in a window', () => {
  server().edition = 'core'
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  const host = formOf()
  host.showPreview({ name: 'a.PNG', fileid: '7' })
  expect([host.imgVisible, host.previewList]).toEqual([true, ['http://server/file/GetAttFile?fileid=7']])
  // `readme` has no extension and gets no viewer: its stored address opens in a window, not in the
  // dialog.
  host.showPreview({ name: 'readme', fileid: '8' })
  expect(open).toHaveBeenCalledWith(`http://server/${files}readme`)
  expect(host.showDialog).not.toHaveBeenCalled()
})

// An address with a scheme, in capitals or not, stays as it is. `files/http.pdf` has no colon, so
// the base address goes before it.
test.each([
  ['HTTPS://other/a.pdf?x=1', 'HTTPS://other/a.pdf?x=1'],
  ['blob:http://server/1', 'blob:http://server/1'],
  ['files/http.pdf', 'http://server/files/http.pdf'],
])('the PDF at %s is shown', (address, shown) => {
  const host = formOf()
  host.showPdf(address)
  expect([host.pdfvisible, decodeURIComponent(host.pdfurl)]).toEqual([true, shown])
})

test('a column is summed by its grid, by the body that this shows, or by its rows', () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  const alert = vi.fn()
  vi.stubGlobal('alert', alert)
  const host = formOf({
    gridControls: [
      { name: 'grid', datasource: 'Lines', cols: [] },
      { name: 'far', datasource: 'far', cols: [] },
      { name: 'turned', datasource: 'months', bpivot: 1, cols: [] },
    ],
    tbrefs: { turned: { linesNow: () => [{ qty: 9 }] } as unknown as GridHandle },
  })
  // Blank quantities are skipped and text is converted, so this gives 2 + 3 = 5.
  host.data.lines = [{}, { qty: '' }, { qty: '2' }, { qty: 3 }]
  host.remotedata.far = [{ qty: 7 }]
  // `Lines` is found in `data`, `far` only in `remotedata`; `lines` and `months` name data
  // sources, not grids. The pivoted grid answers with its own lines, hence 9.
  const sums = ['grid', 'far', 'lines', 'months', 'none'].map((grid) => host.columnSum(grid, 'qty'))
  expect(sums).toEqual([5, 7, 5, 9, undefined])
  // No rows give 0 before the field is looked for; null counts as blank; text that is no number
  // makes the total NaN.
  expect([[], [{ qty: null }], [{ qty: 'x' }]].map((rows) => host.columnSum(rows, 'qty'))).toEqual([
    0,
    0,
    NaN,
  ])
  // No row has `weight`, but the body declares it, so the sum is 0 without an alert; `price` is
  // known to neither and raises one.
  host.bodyitems.lines = { items: { weight: {} } } as never
  expect(host.columnSum('grid', 'weight')).toBe(0)
  expect(alert).not.toHaveBeenCalled()
  expect(host.columnSum('grid', 'price')).toBe(0)
  expect(alert).toHaveBeenCalledWith('字段price不存在')
  expect(messages.toast.hint).toHaveBeenCalledWith('表格[none]不存在,方法:columnSum')
})

test('a formula goes to the handler kept last, with the memo kept last', () => {
  const host = formOf()
  const save = vi.fn()
  host.openFormulaSet({ scriptdata: 'return 1', memo: '说明' }, save)
  // Without a handler or memo, the second call keeps those of the first, so `save` receives the
  // text that was edited after it.
  host.openFormulaSet({ scriptdata: 'return 2' })
  expect(host.formulasetinfo).toMatchObject({ value: 'return 2', memo: '说明' })
  host.formulasetinfo.value = 'return 3'
  host.saveFormulaset()
  expect([save.mock.calls, host.formulasetshow]).toEqual([[['return 3']], false])
})
