import { plainText } from '@common/rounding'
import { say } from '@common/sentence'
import { uuid } from '@/lib/format/keys'
import { toast } from '@/lib/messages'
import { gridOf } from '../bodies'
import { tellCallbackError } from '../callbacks'
import type { HostFeature, Row } from '../host'

type ImportedRows = Record<string, Row[]>
type BeforeImport = (rows: ImportedRows) => unknown

/** Grids tell when they round a text, which somebody has written, and are silent about a number, which is computed. */
const asWritten = (rows: ImportedRows): ImportedRows =>
  Object.fromEntries(
    Object.entries(rows).map(([source, list]) => [
      source,
      list.map((row) =>
        Object.fromEntries(
          Object.entries(row).map(([field, value]) => [
            field,
            typeof value === 'number' ? plainText(value) : value,
          ]),
        ),
      ),
    ]),
  )

/** Rows of body grids from a workbook. */
export interface ExcelImport {
  importVisible: boolean
  /** A new value starts the import afresh. */
  importkey: string
  /** False: the grids take new rows in place of writing into the ones there are. */
  importcheck: boolean
  /** The import in the open dialog, with what it has read by data source. */
  excelimport?: { arrbodydata: ImportedRows }
  doImport(beforeImport?: BeforeImport | null, check?: string | number): void
  /** Hands the rows to the grids and closes the dialog. */
  importData(): Promise<void>
}

export const excelImport: HostFeature<ExcelImport> = (host) => {
  let before: BeforeImport | undefined

  return {
    importVisible: false,
    importkey: '',
    importcheck: true,

    doImport(beforeImport, check) {
      before = beforeImport ?? undefined
      host.importcheck = String(check) !== '0'
      host.importkey = uuid()
      host.importVisible = true
    },

    async importData() {
      const rows = host.excelimport?.arrbodydata ?? {}
      try {
        await before?.(rows)
      } catch (error) {
        return tellCallbackError('导入前回调函数错误:', error)
      }
      const filled = Object.keys(rows).filter((source) => rows[source]?.length)
      const names = filled.flatMap((source) => gridOf(host, source)?.name ?? [])
      const grids = names.map((name) => ({ name, grid: host.tbrefs[name] }))
      // Rows for a grid that is not there yet would be lost: the dialog stays open with them.
      const missing = grids.find(({ grid }) => !grid)
      if (missing) return toast.warning(say`表格${missing.name}引用丢失`)
      host.importVisible = false
      const written = asWritten(rows)
      for (const { grid } of grids) await grid?.setPaseData(written)
    },
  }
}
