import { computed, nextTick, reactive, toRaw } from 'vue'
import { addressPart } from '@common/address-part'
import { isBlank } from '@common/blank'
import { countedFor, type CountedIn } from '@common/counted-in'
import type { GridColumn, TableDescriptor } from '@common/design'
import { asText } from '@common/heard'
import { say } from '@common/sentence'
import type { ImportRemarks } from '@common/wire/import-remarks'
import type { CheckedRows, ImportMarks } from '@common/wire/import-row'
import { withBusy } from '@/lib/busy'
import { uploadFile } from '@/lib/files'
import { languageQuery } from '@/lib/files/addresses'
import { uuid } from '@/lib/format/keys'
import { textOf } from '@/lib/format/text'
import { confirm, toast } from '@/lib/messages'
import { failureText, TransportError } from '@/lib/request/failure'
import { accepted, callOperation, Refusal } from '@/lib/request/operation'
import { server } from '@/lib/server'
import { tellLists } from '@/lib/stored-records'
import { getLang, listed } from '@/lib/translation'
import { busyOrAlert } from '../busy-or-alert'
import { runCallback } from '../callbacks'
import type { FormFeature, Row } from '../host'
import { recordLimitValues } from '../limit-values'
import { columnSettings, importTable, referInfo, type FileColumn, type ReferInfo } from './import-table'
import { columnsBegun, datesBegun, startValues } from './start-values'
import {
  forgetUnfinished,
  keepUnfinished,
  unfinishedImport,
  type FileColumns,
  type UnfinishedImport,
} from './unfinished'

type AfterImport = (rows: Row[]) => unknown

const noRemarks: ImportRemarks = { rounded: [], left: [] }

interface UploadedRows extends CheckedRows {
  result1?: FileColumns
  /** The fields that a column can be pointed at. Not every server says more of them than their titles. */
  result2?: Row[]
  /** The server goes on with an import whose save comes again. */
  goeson?: boolean
  /** Names what the file holds. */
  file?: string
  /** What this user has imported of its records before. */
  earlier?: EarlierImport
}

export interface EarlierImport {
  /** Names the import that the server can go on with. */
  key?: string
  time: string
  saved: number
  /** The `link_id` of each record that is stored. */
  links?: string[]
}

/** A column with numbers that the file counts in thousands, say. */
export interface CountedColumn extends CountedIn {
  field: string
  title: string
}

/** Many records from one workbook. The server reads, checks and saves; here users correct what it found. */
export interface BatchImport {
  batchvisible: boolean
  batchimportinfo: {
    voucherno: string
    pagesize: number
    batchimportclass: string
    colreferdata: Row[]
    colrefervisible: boolean
    selection: Row[]
  }
  /** Rows with the same `link_id` make one record; `cerror_msg` tells what is wrong with a row. */
  batchimportdata: Row[]
  tableschama: FileColumns
  modelfields: Row[]
  /** There was an upload: the table can be shown. */
  batchimportvisible: boolean
  tablekey: string
  batchimport_fast: boolean
  batchimport_showerr: boolean
  /** No answer came to its save. No other import begins before the user has decided about it. */
  unfinishedImport: UnfinishedImport | undefined
  importremarks: ImportRemarks
  /** The titles of columns with blank cells that are stored with what new records begin with. */
  begunColumns: string[]
  /** The dates that no column gives, each with the day that all records get. */
  begunDates: string[]
  /** Some of the records are stored already. */
  earlierImport: EarlierImport | undefined
  /** How many records the last import has stored. */
  importedCount: number | undefined
  /** Which of them the form doesn't show, and why. */
  importnotice: string
  /** The user has yet to say whether these are to be multiplied. */
  readonly countedColumns: CountedColumn[]
  /** The user has said it of these. */
  decidedColumns: (CountedColumn & { isMultiplied: boolean })[]
  readonly tbconfig: TableDescriptor
  batchImport(vo?: string, cls?: string, pagesize?: number, after?: AfterImport): void
  uploadFile(request: { file: File }): Promise<void>
  afterUpload(reply: UploadedRows): void
  /** Reads the file again, with the numbers of these columns multiplied. The others stay as they are. */
  multiplyColumns(fields: readonly string[]): Promise<void>
  /** Points a column of the file at another field, and gives what the table's column is then. */
  pointColumn(from: string, target: Pick<FileColumn, 'field' | 'title'>): Partial<GridColumn>
  /**
   * The user has corrected a code, and its reference has written into the row: what the file or the user says there
   * stays, only what was filled in follows the code.
   */
  keepOwnValues(row: Row, before: Row, written: readonly string[]): void
  /** No check fills in again what the user has emptied. */
  noteEmptied(row: Row, field: string, value: unknown): void
  /** Leaves the records that are not stored yet. */
  dropImported(): void
  doRechek(): Promise<void>
  saveBatchImport(): Promise<void>
  finishImport(): Promise<void>
  giveUpImport(): Promise<void>
  downLoad(): void
  setColRefer(): void
  loadBatchImportFieldAlias(): Promise<void>
  batchdelsel(rows: Row[]): void
  batchColaliasDel(): Promise<void>
  batchImportRowstyle(row: Row): object | undefined
  getReferInfo(refflag: string): ReferInfo
}

const largestFile = 31_457_280
const largestWhole = 10_485_760
const chunkOfRows = 20_000

/** Before a file is chosen. */
const nothingRead = () => ({
  batchimportdata: [],
  tableschama: {},
  importremarks: noRemarks,
  begunColumns: [],
  begunDates: [],
  earlierImport: undefined,
  importedCount: undefined,
  importnotice: '',
  decidedColumns: [],
})

/** Each with what is wrong with it, in the user's language. */
const readRows = (rows: Row[] = []): Row[] =>
  rows.map((row) => (row.cerror_msg ? { ...row, cerror_msg: getLang(String(row.cerror_msg)) } : row))

/** The server says that it won't go on with the import. */
const isOver = (error: unknown) =>
  error instanceof Refusal && Boolean((error.reply as { isover?: boolean }).isover)

export const batchImport: FormFeature<BatchImport> = (host) => {
  let afterImport: AfterImport | undefined
  let goesOn = false
  let file = ''
  /** What was chosen last, to be read again. */
  let chosen: File | undefined
  let isCorrected = false
  const voucherType = () => host.voucherinfo.voucherno
  /** The form says what its records must have, and computes. */
  const whatFor = () => `vo=${addressPart(voucherType())}&formid=${addressPart(host.formid)}`

  function uploadAddress(multiplied: readonly string[]): string {
    const { baseUrl, edition } = server()
    const query = `${whatFor()}&class=${addressPart(host.batchimportinfo.batchimportclass)}&multiplied=${addressPart(multiplied.join(','))}`
    return edition === 'framework'
      ? `${baseUrl}sysplat/dataget/data.ashx?type=uploadimportdata1&${query}`
      : `${baseUrl}plat/uploadimportdata1?${query}`
  }

  /** Whether there was an answer. */
  async function read(file: File, decided: BatchImport['decidedColumns']): Promise<boolean> {
    const chunkedFrom = server().edition === 'framework' ? Infinity : largestWhole
    const multiplied = decided.filter(({ isMultiplied }) => isMultiplied).map(({ field }) => field)
    const reply = await withBusy('正在上传文件，请稍后...', () =>
      uploadFile<UploadedRows>(uploadAddress(multiplied), file, { chunkedFrom }),
    )
    if (!reply) return false
    chosen = file
    isCorrected = false
    host.decidedColumns = decided
    host.afterUpload(reply)
    return true
  }

  /** Sends the rows in chunks before the save, which names them by their key. */
  async function sendChunks(rows: Row[], guid: string, bfast: string): Promise<void> {
    for (let start = 0; start < rows.length; start += chunkOfRows) {
      const data = JSON.stringify(rows.slice(start, start + chunkOfRows))
      accepted(await callOperation('savebatchImportdatapre', { vo: voucherType(), data, guid, bfast }))
    }
  }

  function requestOf(key: string, rows: Row[]): UnfinishedImport['request'] {
    const sent =
      server().edition === 'core'
        ? { data: '[]', guid: key, savekey: '' }
        : { data: JSON.stringify(rows), guid: '', savekey: key }
    return { vo: voucherType(), formid: host.formid, file, ...sent, ...recordLimitValues(host) }
  }

  function mayRepeat({ time, saved }: EarlierImport): Promise<boolean> {
    const question = getLang('文件中的数据已于 {0} 导入过 {1} 张单据，再次导入会使它们重复。确认继续吗？')
    return confirm(question.replace('{0}', time).replace('{1}', String(saved)), '导入')
  }

  function mayStayCounted(columns: readonly CountedColumn[]): Promise<boolean> {
    const question = getLang('文件中以下列的数字以“{0}”为单位，还没有换算：{1}。确认按原数导入吗？')
    const titles = columns.map(({ title }) => title)
    return confirm(question.replace('{0}', columns[0]?.name ?? '').replace('{1}', listed(titles)), '导入')
  }

  /** Asks for the save of an import, for the first time or once more. */
  async function finish(asked: UnfinishedImport): Promise<void> {
    const isRepeat = Boolean(host.unfinishedImport)
    const reply = await withBusy('数据保存中...', async () => {
      try {
        return accepted(await callOperation('savebatchimportdata', asked.request))
      } catch (error) {
        if (!(error instanceof TransportError)) {
          // What is refused at once has stored nothing.
          if (!isRepeat || isOver(error)) drop(asked)
        } else if (goesOn || isRepeat) {
          host.unfinishedImport = asked
        } else {
          drop(asked)
          throw new Error(asText(say`${failureText(error)}。数据可能已经保存，请先核对，再重新导入`), {
            cause: error,
          })
        }
        throw error
      }
    })
    if (!reply) return
    drop(asked)
    tellLists(asked.request.vo)
    host.earlierImport = undefined
    const rows = host.batchimportdata
    const failed = readRows(reply.result)
    host.batchimportdata = failed
    host.importedCount = reply.result1?.saved
    host.importnotice = reply.notice ?? ''
    // They name rows by their places.
    if (failed.length) host.importremarks = { ...host.importremarks, rounded: [], alike: [] }
    if (failed.length) toast.warning('导入完毕，部分单据导入失败')
    else toast.done('导入成功')
    runCallback('导入后回调函数错误:', () => afterImport?.(rows))
  }

  async function findBegun(): Promise<void> {
    Object.assign(host, { begunColumns: [], begunDates: [] })
    const rows = toRaw(host.batchimportdata)
    // Whether the server answers for them matters when they are saved.
    const begun = await startValues(host).catch(() => ({}))
    if (toRaw(host.batchimportdata) !== rows) return
    const columns = Object.values(host.tableschama)
    host.begunColumns = columnsBegun(begun, columns, rows)
    host.begunDates = datesBegun(begun, columns, host.modelfields)
  }

  function drop(asked: UnfinishedImport): void {
    forgetUnfinished(asked)
    host.unfinishedImport = undefined
  }

  return {
    batchvisible: false,
    batchimportinfo: {
      voucherno: '',
      pagesize: 50,
      batchimportclass: '',
      colreferdata: [],
      colrefervisible: false,
      selection: [],
    },
    modelfields: [],
    ...nothingRead(),
    batchimportvisible: false,
    tablekey: uuid(),
    batchimport_fast: false,
    batchimport_showerr: false,
    unfinishedImport: undefined,
    countedColumns: computed(() => {
      const decided = new Set(host.decidedColumns.map(({ field }) => field))
      return host.tbconfig.cols.flatMap(({ field = '', label = '', edittype }) => {
        const isOpen = edittype === 'number' && !decided.has(field)
        const counted = isOpen ? countedFor(label, host.importremarks.counted) : undefined
        return counted ? { ...counted, field, title: label } : []
      })
    }),
    tbconfig: computed(() => {
      const { pagesize } = host.batchimportinfo
      return reactive(
        importTable(Object.values(host.tableschama), { pagesize, referInfoOf: host.getReferInfo }),
      )
    }),

    batchImport(vo, cls, pagesize, after) {
      const voucherno = vo || voucherType()
      if (!voucherno) return toast.warning('当前窗体不存在单据')
      const info = host.batchimportinfo
      Object.assign(info, { voucherno, batchimportclass: cls ?? '', pagesize: pagesize || info.pagesize })
      if (after) afterImport = after
      Object.assign(host, nothingRead())
      host.unfinishedImport ??= unfinishedImport(voucherType())
      host.batchvisible = true
    },

    async uploadFile({ file }) {
      if (file.size > largestFile) return toast.warning('文件不能超过30M')
      await read(file, [])
    },

    async multiplyColumns(fields) {
      const decided = host.countedColumns.map((column) => ({
        ...column,
        isMultiplied: fields.includes(column.field),
      }))
      const all = [...host.decidedColumns, ...decided]
      if (!chosen || !fields.length) return void (host.decidedColumns = all)
      const question = '换算时会重新读取文件，在这里修改的内容会丢失。确认继续吗？'
      if (!isCorrected || (await confirm(question, '换算'))) await read(chosen, all)
    },

    afterUpload({ result, result1, result2, goeson, ...reply }) {
      goesOn = Boolean(goeson)
      file = reply.file ?? ''
      host.modelfields = result2 ?? []
      host.tableschama = result1 ?? {}
      host.batchimportdata = readRows(result)
      host.importremarks = reply.remarks ?? noRemarks
      void findBegun()
      host.earlierImport = reply.earlier?.saved ? reply.earlier : undefined
      Object.assign(host, { importedCount: undefined, importnotice: '' })
      host.tablekey = uuid()
      host.batchimportvisible = true
      const key = reply.earlier?.key
      if (!key) return
      host.unfinishedImport = {
        key,
        request: requestOf(key, []),
        columns: host.tableschama,
        fields: host.modelfields,
      }
      keepUnfinished(host.unfinishedImport)
    },

    pointColumn(from, target) {
      for (const row of host.batchimportdata) {
        const { [from]: value, _filled: filled }: Row & ImportMarks = row
        // What the server has filled in belongs to the field, not to the column.
        const moved = value === filled?.[from] ? '' : value
        Object.assign(row, { [target.field]: moved, [from]: null, _pointed: true } satisfies ImportMarks)
      }
      // Nobody hears of it: the table would begin anew, without its filters and widths.
      const columns = toRaw(host.tableschama) as Record<string, FileColumn>
      const place = Object.keys(columns).find((key) => columns[key]?.field === from)
      const [heading = ''] = place ? (columns[place]?.title ?? '').split('>') : []
      const column = { length: '', ...target, title: `${heading}>${target.title}` }
      if (place) columns[place] = column
      // The table gets its new label first, by which the server remembers it.
      void nextTick(host.doRechek)
      return { viewtype: '', viewformatter: '', options: {}, ...columnSettings(column, host.getReferInfo) }
    },

    keepOwnValues(row: Row & ImportMarks, before, written) {
      const columns = Object.values(host.tableschama).filter(({ field }) => written.includes(field))
      for (const { field } of columns.filter(({ mayDiffer }) => mayDiffer)) {
        const { [field]: former, ...filled } = row._filled ?? {}
        const isOwn = !isBlank(before[field]) && textOf(before[field]) !== textOf(former)
        if (isOwn) row[field] = before[field]
        else row._filled = isBlank(row[field]) ? filled : { ...filled, [field]: row[field] }
      }
      for (const { field } of columns.filter(({ isLent }) => isLent))
        if (isBlank(row[field])) row._filled = { ...row._filled, [field]: '' }
    },

    noteEmptied(row: Row & ImportMarks, field, value) {
      isCorrected = true
      const column = Object.values(host.tableschama).find((one) => one.field === field)
      const mayBeEmpty = column?.mayDiffer && String(column.bnull) !== '0'
      if (mayBeEmpty && isBlank(value)) row._filled = { ...row._filled, [field]: '' }
    },

    dropImported() {
      const links = new Set(host.earlierImport?.links)
      const places = new Map<number, number>()
      host.batchimportdata = host.batchimportdata.filter(({ link_id }, at) => {
        const isLeft = !links.has(String(link_id))
        if (isLeft) places.set(at + 1, places.size + 1)
        return isLeft
      })
      const rounded = host.importremarks.rounded.flatMap((remark) => {
        const row = places.get(remark.row)
        return row ? { ...remark, row } : []
      })
      host.importremarks = { ...host.importremarks, rounded, alike: [] }
      host.earlierImport = undefined
    },

    async doRechek() {
      const rows = host.batchimportdata
      if (!rows.length) return toast.failure('无数据')
      const labels = host.tbconfig.cols.map(({ label = '' }) => label)
      const request = {
        vo: voucherType(),
        formid: host.formid,
        data: JSON.stringify(rows),
        colref: labels.filter((label) => label.indexOf('>') > 0).join(','),
        class: host.batchimportinfo.batchimportclass,
      }
      const reply = await busyOrAlert('数据验证中...', () => callOperation('uploadimportdatacheck', request))
      if (!reply) return
      host.batchimportdata = readRows(reply.result)
      // What was said of the file itself.
      const { sheets, omitted, counted, joined } = host.importremarks
      host.importremarks = { ...(reply.remarks ?? noRemarks), sheets, omitted, counted, joined }
      await findBegun()
    },

    async saveBatchImport() {
      const rows = host.batchimportdata
      if (host.unfinishedImport) return toast.warning('上次导入没有完成，请先继续导入或放弃')
      if (!rows.length) return toast.failure('无数据')
      const isLarge = new Set(rows.map(({ link_id }) => link_id)).size > chunkOfRows
      if (isLarge && !(await confirm('当前单据数量超过2万条，导入可能比较慢，是否继续？', '导入'))) return
      const bfast = host.batchimport_fast ? '1' : '0'
      if (rows.some(({ cerror_msg }) => cerror_msg)) return toast.failure('存在不合法数据，请检查')
      if (host.countedColumns.length && !(await mayStayCounted(host.countedColumns))) return
      if (host.earlierImport && !(await mayRepeat(host.earlierImport))) return
      host.earlierImport = undefined

      const asked = await withBusy('数据上传中...', async (): Promise<UnfinishedImport> => {
        const key = uuid()
        if (server().edition === 'core') await sendChunks(rows, key, bfast)
        const defaults = JSON.stringify(await startValues(host))
        const request = { ...requestOf(key, rows), bfast, defaults }
        return { key, request, columns: host.tableschama, fields: host.modelfields }
      })
      if (!asked) return
      if (goesOn) keepUnfinished(asked)
      await finish(asked)
    },

    async finishImport() {
      const asked = host.unfinishedImport
      if (!asked) return
      // After the page was loaded anew, rows that fail need their columns again.
      if (!host.batchimportdata.length)
        host.afterUpload({
          result1: asked.columns,
          result2: asked.fields,
          goeson: true,
          file: asked.request.file,
        })
      await finish(asked)
    },

    async giveUpImport() {
      const asked = host.unfinishedImport
      if (!asked || !(await confirm('部分单据可能已经保存，重新导入会使它们重复。确认放弃吗？', '放弃')))
        return
      drop(asked)
    },

    downLoad() {
      const { baseUrl, edition } = server()
      const address =
        edition === 'framework'
          ? 'sysplat/download.aspx?type=voexcelimportall1&'
          : 'plat/Sysrun_UploadImportData?'
      window.open(baseUrl + address + whatFor() + languageQuery())
    },

    setColRefer() {
      void host.loadBatchImportFieldAlias()
      host.batchimportinfo.colrefervisible = true
    },

    async loadBatchImportFieldAlias() {
      const { voucherno: vo, batchimportclass: flag } = host.batchimportinfo
      await withBusy('加载中', async () => {
        const reply = await callOperation('sysrun_getbatchcolalias', { vo, flag })
        host.batchimportinfo.colreferdata = accepted(reply).result ?? []
      })
    },

    batchdelsel(rows) {
      host.batchimportinfo.selection = rows
    },

    async batchColaliasDel() {
      const { selection } = host.batchimportinfo
      if (!selection.length) return toast.warning('未选择任何行')
      if (!(await confirm('确定要删除吗', '删除'))) return
      const ids = selection.map(({ id }) => id).join(',')
      const isDeleted = await withBusy('正在删除...', async () =>
        accepted(await callOperation('sysrun_delbatchcolalias', { ids })),
      )
      if (!isDeleted) return
      host.batchimportinfo.selection = []
      await host.loadBatchImportFieldAlias()
    },

    batchImportRowstyle: ({ cerror_msg }) =>
      cerror_msg ? { backgroundColor: '#E6A23C', color: '#000' } : undefined,

    getReferInfo: (refflag) => referInfo(Object.values(host.tableschama), refflag),
  }
}
