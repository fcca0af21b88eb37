// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Edition } from '@common/addresses'
import type { GridColumn } from '@common/design'
import * as messages from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { server } from '@/lib/server'
import type { FormHost } from './host'
import { listExport } from './list-export'
import type { ListResult } from './lists'
import { printing } from './printing'
import { fakeHost } from './testing'

// Only `callOperation` is replaced; `accepted` stays real, because `handOverRows` passes the
// answers through it.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))
vi.mock('@/lib/messages')

/**
 * Two of them, since `printVoucher` prints a single template at once instead of offering a choice.
 */
const templates = [{ keyid: 't1' }, { keyid: 't2' }]

/**
 * `listAnswer` is what a list query is answered with. The grid's `guid` is preset, so its list key
 * is `g1` and not a fresh uuid, and `SO1` is the key of the record being shown.
 */
function formOf(listAnswer: ListResult = { bsuc: true }): FormHost {
  const host = fakeHost([printing, listExport], {
    voucherinfo: { voucherno: 'order', bodys: [], autocode: false },
    gridControls: [{ name: 'grid', datasource: 'order_list', cols: [], guid: 'g1' }],
    bodyitems: { order_list: { type: 'datalist', dscode: '', items: {} } },
    loadListData: vi.fn((_grid, _options, onLoaded) => onLoaded?.(listAnswer)),
    showDialog: vi.fn(),
  })
  host.data.keyid = 'SO1'
  return host
}

const shownPage = (host: FormHost) => vi.mocked(host.showDialog).mock.calls.at(-1)?.[0].src
const sent = () => vi.mocked(callOperation).mock.calls
const reply = (result?: unknown) => vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: true, result })

// `mockReset` also drops replies queued with `reply` that a test left unused; `clearAllMocks`
// clears recorded calls but would keep those.
beforeEach(() => {
  vi.mocked(callOperation).mockReset()
  vi.clearAllMocks()
  server().edition = 'core'
})

test.each<[Edition, string, string]>([
  ['core', 'plat/doprint', 'file/DownList?filename=订单%202&date=d&guid=x'],
  [
    'framework',
    'sysplat/doprint.aspx',
    'sysplat/Download.aspx?type=list&pdf=0&id=order_list&listkey=g1&cols=',
  ],
])('the %s edition has pages of its own', async (edition, page, download) => {
  server().edition = edition
  const open = vi.spyOn(window, 'open').mockReturnValue(window)
  // Bare keys and single quotes: the answer is no strict JSON. The core edition's download address
  // takes its file name, date and guid from it; the framework edition's address names the list and
  // its key instead.
  const host = formOf({ bsuc: true, data: "{fname: '订单 2', datename: 'd', guidname: 'x'}" })

  // With a template given, no templates are asked for, so one operation is sent. `SO1,SO2` is not
  // the shown key alone, so neither words nor shown fields go along.
  await host.showPrintModal('', '', 'SO1,SO2', 'a&b', true)
  const key = host.printlistkey
  expect(sent()).toEqual([
    ['sysrun_saveprintvoucherkey', { listkey: key, printkey: 'SO1,SO2', formid: host.formid }],
  ])
  expect(key).toMatch(/^voprint_/)
  expect(shownPage(host)).toBe(`${page}?type=voprint&vo=order&cellid=a%26b&listkey=${key}&pdf=1`)

  await host.showPrintModal('grid', '', '', 't1')
  // A list always states `pdf`, here 0, while a record has the parameter only when it is 1.
  expect(shownPage(host)).toBe(`${page}?type=listprint&listcode=order_list&cellid=t1&listkey=g1&pdf=0`)

  await host.doExportList('grid')
  expect(open.mock.calls.at(-1)?.[0]).toContain('http://server/' + download)
})

test('a printed record has the names that only scripts of its page know', async () => {
  const host = formOf()
  const towns = [{ value: '32', label: '江苏', children: [{ value: '3205', label: '苏州' }] }]
  const options = { bremote: true, valuename: 'value', labelname: 'label', bcreate: true, multiple: true }
  host.headInputs.push(
    { type: 'cascader', field: 'town', options: { datasource: 'towns' } },
    { type: 'select', field: 'region', options: { ...options, datasource: 'towns' } },
  )
  Object.assign(host.remotedata, { towns })
  // The cascader's value is a JSON path and becomes one name, 江苏 / 苏州. The select's value is a
  // comma list; `own` is in no option and stands for itself.
  Object.assign(host.data, { town: '["32","3205"]', region: '32,own' })
  await host.showPrintModal('', '', '', 't1')
  const { columnwords } = sent()[0]?.[1] as { columnwords: string }
  expect(JSON.parse(columnwords)).toEqual({
    town: { choices: [{ code: '["32","3205"]', name: '江苏 / 苏州' }] },
    region: { choices: [{ code: '32,own', name: '江苏、own' }] },
  })
  // Another voucher type or another key is not the record on the screen, so the words held by the
  // page would not fit it.
  await host.showPrintModal('', 'customer', '', 't1')
  await host.showPrintModal('', '', 'SO2', 't1')
  for (const [, request] of sent().slice(1)) expect(request).not.toHaveProperty('columnwords')
})

test('a picked template prints as it was asked for', async () => {
  const host = formOf()
  reply(templates)
  // Returns false for this print, which keeps the window closed; the picker is closed before the
  // callback is asked.
  const onPdf = vi.fn((address: string) => !address.includes('vo=order'))
  await host.printVoucher('order', 'SO9', true, onPdf)
  expect([host.printmodalVisible, host.printmodaldata]).toEqual([true, templates])
  // `doPrint1` gets neither PDF flag nor callback and takes both from what `printVoucher`
  // remembered.
  await host.doPrint1({ keyid: 't2' })
  expect(onPdf).toHaveBeenCalledWith(expect.stringContaining('cellid=t2'))
  expect([host.printmodalVisible, shownPage(host)]).toEqual([false, undefined])

  reply([{ keyid: 'only' }])
  // An empty key means the shown record, `SO1`. The PDF choice falls back to `isprintpdf`, which
  // the earlier call with `true` did not change.
  await host.printVoucher('order', '')
  expect(sent().at(-1)?.[1]).toMatchObject({ printkey: 'SO1' })
  expect(shownPage(host)).not.toContain('pdf')
})

test('nothing opens for what the server does not have', async () => {
  const host = formOf({ bsuc: false, msg: '查询失败' })
  const open = vi.spyOn(window, 'open')
  await host.showPrintModal('grid', '', '', 't1')
  await host.doExportList('grid')
  vi.mocked(callOperation).mockRejectedValueOnce(new Error('网络中断'))
  await host.showPrintModal('', '', '', 't1')
  expect(messages.toast.warning).toHaveBeenCalledWith('网络中断')
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: false, msg: '没有权限' })
  await host.showPrintModal()
  expect(messages.alertBox).toHaveBeenCalledWith('没有权限')
  // An unknown grid returns before any request, so the two sent are the rejected and the refused
  // one.
  await host.showPrintModal('no such grid')
  expect([host.printmodalVisible, sent().length]).toEqual([false, 2])
  expect(host.showDialog).not.toHaveBeenCalled()
  expect(open).not.toHaveBeenCalled()
})

test('what is no list of the server is exported by its grid', async () => {
  const host = formOf()
  const doExport = vi.fn()
  // `sales_by_month` has no entry in `bodyitems`, so the export is left to the grid's own
  // `doExport`.
  host.gridControls.push({ type: 'table', name: 'query', datasource: 'sales_by_month', cols: [] })
  host.tbrefs.query = { doExport } as unknown as FormHost['tbrefs'][string]
  await host.doExportList('query')
  expect(doExport).toHaveBeenCalledOnce()
})

test.each([
  ['a formula column', { shownColumns: [{ field: 'sum' }, { coltype: 'formula' }] }],
  ['a filter in a header', { isFiltered: true }],
])('with %s, the grid exports its list, and tells the server what to print', async (_what, own) => {
  const host = formOf()
  const page = { total: 1, filter: '', rows: [{ keyid: '7' }] }
  const computed = { keys: ['7'], texts: ['14'], isNumber: true }
  const forPaper = { rowsForPaper: async () => page, textsForPaper: () => computed }
  const drawn = { ...own, isInRowForm: () => true, doExport: vi.fn(), ...forPaper }
  host.tbrefs.grid = drawn as unknown as FormHost['tbrefs'][string]
  await host.doExportList('grid')
  expect(drawn.doExport).toHaveBeenCalledOnce()
  // An answer other than `rows` means that the server did not take what only the page knows; the
  // print goes on with a warning. The count is cumulative over both calls.
  const warnings = async (answer: unknown) => {
    reply(answer)
    await host.showPrintModal('grid', '', '', 't1')
    return vi.mocked(messages.toast.warning).mock.calls.length
  }
  expect(await warnings('rows')).toBe(0)
  // The row objects are cut down to their keys, `['7']`; the rest of the page goes as it is.
  expect(sent()[0]?.[1]).toMatchObject({ listkey: 'g1', pagerows: JSON.stringify({ ...page, rows: ['7'] }) })
  expect(await warnings(undefined)).toBe(1)
})

test('exports and prints have the fields that the grid shows, in its order', async () => {
  const host = formOf({ bsuc: false, msg: '' })
  // Of these parts just the tag with a field counts, so the custom column adds `state`.
  const parts = [{ type: 'button', field: 'x' }, { type: 'tag' }, { type: 'tag', field: 'state' }]
  const shown: GridColumn[] = [
    { coltype: 'selection' },
    { field: 'first', coltype: 'link' },
    { coltype: 'custom', options: { custom: parts } },
    { field: 'second' },
  ]
  host.gridControls[0]?.cols.push({ field: 'hidden', visible: false }, ...shown)
  await host.doExportList('grid')
  // The drawn grid's columns go before the designed ones, so the reversed order shows in the print
  // query.
  host.tbrefs.grid = { shownColumns: [...shown].reverse() } as FormHost['tbrefs'][string]
  await host.showPrintModal('grid', '', '', 't1')
  const asked = vi.mocked(host.loadListData).mock.calls.map(([, options]) => options)
  expect(asked).toEqual([
    { export: '1', hidecols: 'first,state,second' },
    { start: 1, bsearch: 1, analyse: 1, hidecols: 'second,state,first' },
  ])
})

test('the desktop program prints where there is one', async () => {
  const host = formOf()
  await host.doPortalPrint('vo', 't1', '', 'SO1', 1)
  expect(messages.toast.warning).toHaveBeenCalledWith('请在桌面客户端中打印')

  const DoPrint = vi.fn(() => Promise.resolve())
  window.chrome = { webview: { hostObjects: { JsCommon: { DoPrint } } } }
  host.findControl = () => host.gridControls[0] ?? null
  await host.doPortalPrint('vo', 't1', '', 'SO1', 1)
  // A list is named by its grid's `guid`, and the voucher type stays empty.
  await host.doPortalPrint('list', 't1', 'grid', '', 0)
  expect(DoPrint.mock.calls).toEqual([
    ['voprint', 't1', 'order', 'SO1', 1],
    ['listprint', 't1', '', 'g1', 0],
  ])
})

type Print = (host: FormHost) => Promise<unknown>
const pick: Print = async (host) => {
  reply(templates)
  await host.showPrintModal()
  if (host.printmodalVisible) await host.doPrint1({ keyid: 't1' })
}
/**
 * The fake program opens the dialog, so that one count covers this way of printing too.
 */
const desktopPrint: Print = (host) => {
  window.chrome = {
    webview: {
      hostObjects: { JsCommon: { DoPrint: () => Promise.resolve(host.showDialog({ id: '', name: '' })) } },
    },
  }
  return host.doPortalPrint('vo', 't1', '', 'SO1', 1)
}

// `showPrintModal` and `printVoucher` ask first and remember the allowed list key, so `doPrint`
// asks no second time; called directly by a script, it asks itself.
test.each<[string, Print]>([
  ['with a template to pick', pick],
  ['with the only template', (host) => (reply([{ keyid: 'only' }]), host.printVoucher('order', ''))],
  ['by its key', (host) => host.showPrintModal('', '', 'SO1', 't1')],
  ['by a script', (host) => host.doPrint({ keyid: 't1' })],
  ['by the desktop program', desktopPrint],
])('whoever edits a record is asked once before its stored state is printed %s', async (_, print) => {
  for (const isWanted of [false, true]) {
    const host = Object.assign(formOf(), { vostate: 'edit', formlock: false })
    vi.mocked(messages.confirm).mockClear().mockResolvedValue(isWanted)
    await print(host)
    expect(messages.confirm).toHaveBeenCalledOnce()
    expect(host.showDialog).toHaveBeenCalledTimes(Number(isWanted))
  }
})

test('a record that was never saved is not printed; lists and other records are, without a question', async () => {
  const host = Object.assign(formOf(), { vostate: 'add', formlock: false })
  // Without a stored key there is nothing on the server to print: a warning appears, with neither
  // question nor request.
  host.data.keyid = ''
  await pick(host)
  expect([messages.toast.warning, callOperation].map((tell) => vi.mocked(tell).mock.calls.length)).toEqual([
    1, 0,
  ])
  // Keys that lack the shown record's pass unasked, and lists skip the check altogether.
  await host.showPrintModal('', '', 'SO2,SO3', 't1')
  await host.showPrintModal('grid', '', '', 't1')
  expect(host.showDialog).toHaveBeenCalledTimes(2)
  expect(messages.confirm).not.toHaveBeenCalled()
})

test('over an empty form nothing is printed but other records', async () => {
  const host = formOf()
  // No key and no editing: the warning asks to open a record, not to save one.
  host.data.keyid = ''
  await host.showPrintModal('', '', '', 't1')
  expect(messages.toast.warning).toHaveBeenCalledWith('请先打开要打印的单据')
  expect(sent()).toEqual([])
  await host.showPrintModal('', '', 'SO2', 't1')
  expect(sent()).toHaveLength(1)
})
