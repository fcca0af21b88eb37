import type { Sends } from '@common/operations'
import type { PrintTemplate } from '@common/wire/print'
import { addressPart } from '@common/address-part'
import type { ControlDescriptor, TableDescriptor } from '@common/design'
import { withBusy } from '@/lib/busy'
import { desktop } from '@/lib/platforms/desktop'
import { uuid } from '@/lib/format/keys'
import { textOf } from '@/lib/format/text'
import { confirm, toast } from '@/lib/messages'
import { printElement } from '@/lib/page/print'
import { accepted, callOperation } from '@/lib/request/operation'
import { server } from '@/lib/server'
import { gridNamed, rowKeyIn, rowsOf, sourceOf } from './bodies'
import { busyOrAlert } from './busy-or-alert'
import { tellCallbackError } from './callbacks'
import { isEditing } from './edits'
import type { FormFeature, FormHost, Host, Row } from './host'
import type { RowsForPaper } from './registries'
import { exportedFields, hasFormulas, isMadeHere } from './list-export'
import type { ListResult } from './lists'
import { columnsOnPage, fieldsOnPage } from './on-page'
import { withParts } from './parts'
import { askForRecord } from './record/ask'
import { heldWords } from './record/held-words'
import { readRecord } from './record/read'
import { listName } from './record-names'

/** Gets the address of a PDF; false keeps the print window closed. */
type OnPdf = (address: string) => unknown

/** The server prints: it is told what, by which template, and shows the print page. */
export interface Printing {
  printtype: 'voucher' | 'list'
  printvoucherno: string
  /** The list's data source; empty for a record. */
  printlistcode: string
  /** Under this key the server finds what to print. */
  printlistkey: string
  gridname: string
  /** Names the record to print in place of the one being shown. */
  batchkey: string
  isprintpdf: string
  printmodaldata: PrintTemplate[]
  printmodalVisible: boolean
  /** Prints a list with a grid's name, else the record; without a template the user picks one. */
  showPrintModal(
    gridName?: string,
    voucherType?: string,
    batchKey?: string,
    templateId?: string,
    pdf?: boolean,
    onPdf?: OnPdf,
  ): Promise<void>
  printVoucher(voucherType: string, batchKey: string, pdf?: boolean, onPdf?: OnPdf): Promise<void>
  doPrint(template: PrintTemplate, pdf?: string, onPdf?: OnPdf): Promise<void>
  /** Prints with the template that the user picked. */
  doPrint1(template: PrintTemplate): Promise<void>
  /** Prints through the desktop program around the page: the record ("vo") or a list. */
  doPortalPrint(kind: string, templateId: string, gridName: string, key: string, pdf: unknown): Promise<void>
  /** Prints the form as it stands on the screen. */
  webPrint(): void
}

const flag = (isOn: unknown) => (isOn ? '1' : '0')

export const printing: FormFeature<Printing> = (host) => {
  /** What was asked for before the user picks a template. */
  let asked: { pdf?: string; onPdf: OnPdf | undefined } = { onPdf: undefined }
  /** The record print that may go on to its end, by its key on the server. */
  let allowed: string | undefined

  async function mayPrint(): Promise<boolean> {
    if (host.printtype !== 'list' && !(await mayPrintStored(host, host.batchkey))) return false
    allowed = host.printlistkey
    return true
  }

  async function askTemplates(request: Sends<'sysrun_printmodeldata'>): Promise<PrintTemplate[] | undefined> {
    const reply = await busyOrAlert('努力加载中...', () => callOperation('sysrun_printmodeldata', request))
    return reply && (reply.result ?? [])
  }

  function offer(templates: PrintTemplate[]): void {
    host.printmodaldata = templates
    host.printmodalVisible = true
  }

  /** Has the server hold what is to be printed; false when there is nothing to show. */
  async function handOver(): Promise<boolean> {
    if (host.printtype === 'list') return Boolean((await loadForPrint(host, host.gridname))?.bsuc)
    const printkey = host.batchkey || host.data.keyid
    const isOwn = printkey === host.data.keyid && host.printvoucherno === host.voucherinfo.voucherno
    const words = isOwn ? heldWords(host) : {}
    const shown = isOwn ? fieldsOnPage(host, await printedLines(host)) : []
    await callOperation('sysrun_saveprintvoucherkey', {
      listkey: host.printlistkey,
      printkey,
      formid: host.formid,
      ...(Object.keys(words).length && { columnwords: JSON.stringify(words) }),
      ...(shown.length && { shownfields: JSON.stringify(shown) }),
    })
    return true
  }

  return {
    printtype: 'voucher',
    printvoucherno: '',
    printlistcode: '',
    printlistkey: '',
    gridname: '',
    batchkey: '',
    isprintpdf: '0',
    printmodaldata: [],
    printmodalVisible: false,

    async showPrintModal(gridName, voucherType, batchKey, templateId, pdf, onPdf) {
      const grid = gridName ? gridNamed(host, gridName) : undefined
      if (gridName && !grid) return
      const vo = voucherType || host.voucherinfo.voucherno
      host.isprintpdf = flag(pdf)
      host.gridname = gridName ?? ''
      host.printlistcode = listName(grid?.datasource ?? '')
      host.batchkey = ''
      if (grid) {
        host.printtype = 'list'
        host.printlistkey = grid.guid ||= uuid()
      } else {
        host.printtype = 'voucher'
        host.batchkey = batchKey ?? ''
        host.printvoucherno = vo
        host.printlistkey = 'voprint_' + uuid()
      }
      asked = { pdf: host.isprintpdf, onPdf }
      if (!(await mayPrint())) return
      if (templateId) return host.doPrint({ keyid: templateId }, host.isprintpdf, onPdf)
      const templates = await askTemplates({ vo: host.printlistcode || vo })
      if (templates) offer(templates)
    },

    async printVoucher(voucherType, batchKey, pdf, onPdf) {
      const choice = pdf === undefined ? host.isprintpdf : flag(pdf)
      host.batchkey = batchKey
      host.printvoucherno = voucherType
      if (host.printtype !== 'list') host.printlistkey = uuid()
      host.printtype = 'voucher'
      asked = { pdf: choice, onPdf }
      if (!(await mayPrint())) return
      const request = { vo: voucherType, listkey: host.printlistkey, printkey: batchKey }
      const templates = await askTemplates(request)
      const [template, ...others] = templates ?? []
      if (templates && others.length) offer(templates)
      else if (template) await host.doPrint(template, choice, onPdf)
      else if (templates) toast.warning('没有打印模板')
    },

    async doPrint(template, pdf = host.isprintpdf, onPdf) {
      if (allowed !== host.printlistkey && !(await mayPrint())) return
      allowed = undefined
      const address = printAddress(host, template, pdf)
      if (!(await withBusy('正在准备打印...', handOver))) return
      host.printmodalVisible = false
      if (pdf === '1' && onPdf && !(await isWanted(address, onPdf))) return
      host.showDialog({
        id: 'vorint',
        name: 'vorint',
        title: '打印窗口',
        fullscreen: true,
        reload: true,
        width: '60%',
        height: '500px',
        src: address,
      })
    },

    doPrint1: (template) => host.doPrint(template, asked.pdf, asked.onPdf),

    async doPortalPrint(kind, templateId, gridName, key, pdf) {
      const program = desktop()
      if (!program) return toast.warning('请在桌面客户端中打印')
      if (kind === 'vo' && !(await mayPrintStored(host, key))) return
      await withBusy('正在准备打印...', async () => {
        if (kind === 'vo') return program.DoPrint('voprint', templateId, host.voucherinfo.voucherno, key, pdf)
        const loaded = await loadForPrint(host, gridName)
        const guid = host.findControl(gridName)?.guid ?? ''
        if (loaded?.bsuc) await program.DoPrint('listprint', templateId, '', guid, pdf)
      })
    },

    webPrint() {
      const page = document.getElementById('div_' + host.mainid)?.closest<HTMLElement>('.formcontent')
      if (page) printElement(page)
    },
  }
}

/** The server prints a record as it has stored it, and whoever edits it has to know. Other records are named by their keys. */
async function mayPrintStored(host: FormHost, keys: string): Promise<boolean> {
  const own = String(host.data.keyid ?? '')
  const isOther = keys && !String(keys).split(',').includes(own)
  if (isOther || !host.voucherinfo.voucherno) return true
  if (!isEditing(host) && own) return (await host.pending.settled()) === 'whole'
  if (own) return confirm('正在编辑，打印的是上次保存的内容。仍要打印吗？', '打印')
  toast.warning(isEditing(host) ? '单据还没有保存，请先保存再打印' : '请先打开要打印的单据')
  return false
}

/**
 * For formulas: the lines as the server has them now and prints them, whatever was entered since. What scripts of the page
 * have added to them stays.
 */
async function printedLines(host: FormHost): Promise<(grid: ControlDescriptor) => Row[]> {
  const isNeeded = withParts(host).some(({ gridControls }) =>
    gridControls.some((grid) => hasFormulas(host, grid)),
  )
  if (!isNeeded) return () => []
  const { result } = await askForRecord(host, host.data.keyid)
  const stored = readRecord(host, host.voucherinfo.bodys, result?.data ?? {})
  return (grid) => {
    const body = sourceOf(grid)
    const keyOf = (row: Row) => rowKeyIn(row, host.bodyitems[body])
    const here = new Map(rowsOf(host.data, body).map((row) => [keyOf(row), row]))
    return rowsOf(stored, body).map((row) => ({ ...here.get(keyOf(row)), ...row }))
  }
}

/**
 * The server prints the list that it saw last under the grid's key, with the columns that the grid shows. It is told what
 * only the page knows.
 */
async function loadForPrint(host: FormHost, gridName: string): Promise<ListResult> {
  const grid = gridNamed(host, gridName)
  const drawn = grid && isMadeHere(host, grid) ? host.tbrefs[gridName] : undefined
  const page = await drawn?.rowsForPaper()
  if (drawn && !page) return undefined
  const columns = grid ? exportedFields(host, grid) : []
  const options = { start: 1, bsearch: 1, analyse: 1, hidecols: columns.join(',') }
  const loaded = await new Promise<ListResult>((resolve) =>
    host.loadListData(gridName, options, resolve, true),
  )
  // Other servers print the list as they have it.
  if (page && grid && loaded?.bsuc && !(await handOverRows(host, grid, page, 'list')))
    toast.warning('服务器不能打印公式列，也不能按表头筛选打印')
  return loaded
}

/** Tells the server what only the page knows of a list that it has just read; false where it takes no such thing. */
export async function handOverRows(
  host: Host,
  grid: TableDescriptor,
  page: RowsForPaper,
  printkey: 'list' | 'analysis',
): Promise<boolean> {
  const keys = page.rows.map((row) => rowKeyIn(row, host.bodyitems[sourceOf(grid)]))
  const request = {
    listkey: textOf(grid.guid),
    printkey,
    pagerows: JSON.stringify({ ...page, rows: keys }),
    shownfields: JSON.stringify(columnsOnPage(host, grid, page.rows)),
  }
  return accepted(await callOperation('sysrun_saveprintvoucherkey', request)).result === 'rows'
}

/** Below the server's base address, which dialogs put in front. */
function printAddress(host: Printing, { keyid }: PrintTemplate, pdf: string): string {
  const page = server().edition === 'framework' ? 'sysplat/doprint.aspx' : 'plat/doprint'
  const rest = `&cellid=${addressPart(keyid)}&listkey=${addressPart(host.printlistkey)}`
  return host.printtype === 'list'
    ? `${page}?type=listprint&listcode=${addressPart(host.printlistcode)}${rest}&pdf=${pdf}`
    : `${page}?type=voprint&vo=${addressPart(host.printvoucherno)}${rest}${pdf === '1' ? '&pdf=1' : ''}`
}

async function isWanted(address: string, onPdf: OnPdf): Promise<boolean> {
  try {
    return (await onPdf(address)) !== false
  } catch (error) {
    tellCallbackError('打印回调函数错误:', error)
    return false
  }
}
