import { getLang } from '@/lib/translation'
import { toRaw } from 'vue'
import { addressPart } from '@common/address-part'
import { isBlank } from '@common/blank'
import { say } from '@common/sentence'
import { Sum } from '@common/sum'
import { officeAddress, streamAddress, type Storage } from '@/lib/files/addresses'
import { getFileType } from '@/lib/format/files'
import { uuid } from '@/lib/format/keys'
import { isLine } from '@/lib/lines'
import { alertBox, toast } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { textOf } from '@/lib/format/text'
import { callOperation } from '@/lib/request/operation'
import { baseUrl } from '@/lib/server'
import { gridNamed, gridOf, keepsRows, sourceOf } from './bodies'
import { orAlert } from './busy-or-alert'
import type { StoredFile } from './drafts'
import type { HostFeature, Row } from './host'

/** Files, flow maps, relation graphs and sums. */
export interface Previews {
  imgVisible: boolean
  /** Addresses of the pictures that the image viewer shows. */
  previewList: string[]
  pdfvisible: boolean
  /** Encoded as a part of an address. */
  pdfurl: string
  flowprevisible: boolean
  flowprevoucherno: string
  /** A new `key` makes the map afresh. */
  buflow: {
    voucherno: string
    formid: string
    keyid: string
    flowcode: string
    key: string
    visible: boolean
  }
  closeViewer(): void
  /** Shows a stored file as its kind allows. */
  showPreview(file: StoredFile): void
  showPdf(address: string): void
  getImgUrl(file: StoredFile): string
  showFlowMap(flowcode: string, keyid?: string, voucherno?: string, formid?: string): void
  /** Shows how records of a voucher type are approved. */
  showWorkFlow(voucherno?: string): void
  columnSum(grid: string | Row[], field: string): number | undefined
  addRelationNode(name: string, data: unknown): void
  removeNodeById(name: string, id: string): void
  /** Gives a design back that the user had taken for editing. */
  commitForm(row: Row): Promise<void>
}

export const previews: HostFeature<Previews> = (host) => {
  function graph(name: string) {
    const widget = host.treerefs[name]
    if (!widget) toast.warning('组织架构对象为空')
    return widget
  }

  /** Designers copy and rename grids, and the scripts that add up their rows go on asking for "order_lines". */
  const gridWith = (name: string) => gridNamed(host, name) ?? gridOf(host, name)

  /** The rows of a list or of a grid's data source. */
  function rowsOf(grid: string | Row[]): readonly Row[] | undefined {
    if (typeof grid !== 'string') return grid
    const control = gridWith(grid)
    if (!control) return undefined
    const pivoted = keepsRows(host, control) ? host.tbrefs[control.name]?.linesNow() : undefined
    if (pivoted) return pivoted
    const dataSource = sourceOf(control)
    return (host.data[dataSource] ?? host.remotedata[dataSource] ?? []) as Row[]
  }

  /** Copies, drafts and rows that scripts have made lack what nobody has entered yet. */
  function hasField(grid: string | Row[], rows: readonly Row[], field: string): boolean {
    if (rows.some((row) => Object.hasOwn(row, field))) return true
    const control = typeof grid === 'string' && gridWith(grid)
    return !!control && field in (host.bodyitems[sourceOf(control)]?.items ?? {})
  }

  return {
    imgVisible: false,
    previewList: [],
    pdfvisible: false,
    pdfurl: '',
    flowprevisible: false,
    flowprevoucherno: '',
    buflow: { voucherno: '', formid: '', keyid: '', flowcode: '', key: uuid(), visible: false },

    closeViewer() {
      host.imgVisible = false
    },

    showPreview(file) {
      const kind = getFileType(file.name)
      if (kind === 'image') {
        host.previewList = [previewAddress(file)]
        host.imgVisible = true
        return
      }
      const address = kind && viewers[kind]?.(file, host.storetype === 'ftp')
      if (!address) return void window.open(storedAddress(file))
      const { name } = file
      host.showDialog({ id: name, name, title: '文档查看', fullscreen: true, reload: true, src: address })
    },

    showPdf(address) {
      if (!address) return toast.warning('未指定url地址')
      host.pdfurl = encodeURIComponent(/^\s*[a-z]+:/i.test(address) ? address : baseUrl() + address)
      host.pdfvisible = true
    },

    getImgUrl: storedAddress,

    showFlowMap(flowcode, keyid, voucherno, formid) {
      host.buflow = {
        voucherno: voucherno || host.voucherinfo.voucherno,
        formid: formid || host.formid,
        keyid: keyid || host.data.keyid,
        flowcode,
        key: uuid(),
        visible: true,
      }
    },

    showWorkFlow(voucherno) {
      host.flowprevoucherno = voucherno || host.voucherinfo.voucherno
      host.flowviewflag = uuid()
      host.flowprevisible = true
    },

    columnSum(grid, field) {
      const rows = rowsOf(grid)
      if (!rows) {
        console.error(`表格[${String(grid)}]不存在`)
        toast.hint(say`表格[${String(grid)}]不存在,方法:${'columnSum'}`)
        return undefined
      }
      if (!rows.length) return 0
      if (!hasField(grid, rows, field)) {
        window.alert(getLang(say`字段${field}不存在`))
        return 0
      }
      try {
        // Scripts ask after each of many cells, and plain rows are read ten times as fast.
        return sum(host.massWrites ? toRaw(rows) : rows, field)
      } catch (error) {
        void alertBox(say`列合计计算异常:${failureText(error)}`)
        return 0
      }
    },

    addRelationNode: (name, data) => graph(name)?.addData(data),
    removeNodeById: (name, id) => graph(name)?.removeNode(id),

    async commitForm(row) {
      if (await orAlert(callOperation('sysrun_commitform', { formid: textOf(row.keyid) }))) row.cusercode = ''
    },
  }
}

function sum(rows: readonly Row[], field: string): number {
  const added = new Sum()
  for (const row of rows) {
    const value = row[field]
    if (!isBlank(value) && isLine(row)) added.add(Number(value))
  }
  return added.total
}

/** Servers of both editions give files by their names. */
const storedAddress = ({ name }: StoredFile) => `${baseUrl()}sysplat/dataget/files/${addressPart(name)}`

const storage = (onFileServer: boolean): Storage => ({ onFileServer, atttype: '', route: '' })

const streamed = ({ name: filename, fileid }: StoredFile, onFileServer: boolean) =>
  streamAddress({ filename, fileid }, storage(onFileServer))

export const previewAddress = (file: StoredFile) => streamed(file, false)

/** The address that shows a file; some differ when the files lie on a server of their own. */
type Viewer = (file: StoredFile, onFileServer: boolean) => string

const viewers: Partial<Record<string, Viewer>> = {
  word: ({ name }, onFileServer) => officeAddress('doc', name, storage(onFileServer)),
  excel: ({ name }, onFileServer) => officeAddress('xls', name, storage(onFileServer)),
  txt: previewAddress,
  pdf: (file, onFileServer) => (onFileServer ? streamed(file, true) : storedAddress(file)),
}
