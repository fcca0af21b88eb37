import { markRaw, reactive } from 'vue'
import type { TableDescriptor } from '@common/design'
import type { OpReply } from '@common/reply'
import { asMarkup } from '@/kit/escape'
import { withBusy } from '@/lib/busy'
import { saveFile } from '@/lib/files/save'
import { alertBox, toast } from '@/lib/messages'
import { accepted, callOperation } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'
import { readWorkbook, sheetNames, unreadable, writeHeaders, type Sheet } from '@/lib/workbook'
import type { BodyRow, FormHost } from '@/components/host'
import { gridOf } from '@/components/host/bodies'
import { tellFaults } from '@/components/zolvatable/cell-faults'
import { exportedColumns, fieldSheet, gridSheet, labelFault, type Alias, type FieldInfo } from './columns'
import { previewTable } from './preview'
import { readRows } from './read-rows'

/** Rows of a workbook on their way into the form's grids. */
export interface Importer {
  arralias: Alias[]
  arrmeta: FieldInfo[]
  /** What was read, by data source. */
  arrbodydata: Record<string, BodyRow[]>
  file?: File
  /** The tables that show it; bodies without rows have none. */
  tables: TableDescriptor[]
  loadMeta(): Promise<void>
  doExport(): Promise<void>
  choose_file(file: File): Promise<void>
}

interface MetaReply extends OpReply<FieldInfo[]> {
  result1?: Alias[]
}

const manyRows = 2000

export function createImporter(
  form: Pick<FormHost, 'gridControls'>,
  { formid, title }: { formid: string; title: string },
): Importer {
  const fieldsOf = (source: string) => importer.arrmeta.filter(({ calias }) => calias === source)

  /** Every body with its sheet's name, and its grid when the form has one. */
  const bodies = () => {
    const names = sheetNames(importer.arralias.map(({ ctabtitle }) => ctabtitle))
    return importer.arralias.map(({ calias }, place) => {
      const fields = fieldsOf(calias)
      const grid = gridOf(form, calias)
      return {
        source: calias,
        sheet: names[place] ?? '',
        fields,
        grid: grid && { columns: grid.cols, exported: exportedColumns(grid, fields) },
      }
    })
  }

  function rowsOf(sheets: readonly Sheet[]): Record<string, BodyRow[]> {
    const known = bodies()
    if (sheets.some(({ name }) => !known.some(({ sheet }) => sheet === name))) throw new Error(unreadable)
    const unread: string[] = []
    const read = Object.fromEntries(
      known.flatMap(({ source, sheet, grid }) => {
        const cells = sheets.find(({ name }) => name === sheet)?.rows ?? []
        return grid ? [[source, readRows(cells, grid.columns, grid.exported, unread)]] : []
      }),
    )
    tellFaults({ unread })
    return read
  }

  function tablesOf(read: Record<string, BodyRow[]>): TableDescriptor[] {
    return Object.entries(read).flatMap(([source, rows]) => {
      if (!rows.length) return []
      const alias = importer.arralias.find(({ calias }) => calias === source)
      return [
        previewTable(source, rows, {
          alias,
          fields: fieldsOf(source),
          columns: gridOf(form, source)?.cols ?? [],
        }),
      ]
    })
  }

  /** One answer is enough; after a failure the next command asks again. */
  let meta: Promise<void> | undefined

  async function askMeta(): Promise<void> {
    try {
      const reply = accepted(await callOperation<MetaReply>('sysrun_vouchermeta', { formid }))
      importer.arrmeta = reply.result ?? []
      importer.arralias = reply.result1 ?? []
    } catch (error) {
      meta = undefined
      throw error
    }
  }
  const metaLoaded = () => (meta ??= askMeta())

  const importer: Importer = reactive({
    arralias: [],
    arrmeta: [],
    arrbodydata: {},
    tables: [],

    async loadMeta() {
      if (!formid) return alertBox('导入模板formid不存在')
      try {
        await metaLoaded()
      } catch (error) {
        tellFailure(error, 'note')
      }
    },

    async doExport() {
      await withBusy('正在导出...', async () => {
        await metaLoaded()
        const known = bodies()
        const faults = known.flatMap(({ grid }) => (grid && labelFault(grid.exported)) || [])
        for (const fault of faults) toast.warning(asMarkup(fault))
        if (faults.length || !known.length) return
        const sheets = known.map(({ sheet, fields, grid }) =>
          grid ? gridSheet(sheet, grid.exported) : fieldSheet(sheet, fields),
        )
        saveFile(`${title || '导入模板'}.xlsx`, await writeHeaders(sheets))
      })
    },

    async choose_file(file) {
      importer.file = markRaw(file)
      const read = await withBusy('数据导入中...', async () => {
        await metaLoaded()
        return rowsOf(await readWorkbook(file))
      })
      // Another file may have been chosen meanwhile.
      if (!read || importer.file !== file) return
      importer.arrbodydata = read
      importer.tables = tablesOf(read)
      const counts = Object.values(read).map((rows) => rows.length)
      if (!counts.some(Boolean)) toast.warning('文件中没有可导入的数据')
      if (counts.some((count) => count > manyRows)) toast.warning('数据量超过2000，建议分次导入')
    },
  })
  return importer
}
