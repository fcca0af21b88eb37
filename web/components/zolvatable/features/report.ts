/*
 * Opens the server's analysis of a grid's rows in a page of its own, after making sure that the
 * server can find these rows by a key. `showRep` commits the cell being edited and lets
 * `rowsToReport` choose the way: rows of a record, or of a source that is no list, are sent under
 * a new key, while a list is normally queried again by the server and known by the grid's guid.
 * The key then goes into the address, and without one nothing is opened. Withheld fields are kept
 * out on both ways, by `plainColumns` and `namedRows` for sent rows and by `openFields` for a
 * list.
 */
import { toRaw } from 'vue'
import { addressPart } from '@common/address-part'
import { columnsByField } from '@common/design'
import { drawnFields } from '@common/fields/column-kinds'
import { shownAs } from '@common/fields/value-kinds'
import { wordsOf } from '@/kit/markup-text'
import { withBusy } from '@/lib/busy'
import { uuid } from '@/lib/format/keys'
import { isLine } from '@/lib/lines'
import { toast } from '@/lib/messages'
import { openLate } from '@/lib/page/open-late'
import { accepted, callOperation } from '@/lib/request/operation'
import { server } from '@/lib/server'
import { columnTitles } from '@/components/host/column-names'
import type { Row } from '@/components/host/host'
import { isMadeHere } from '@/components/host/list-export'
import type { ListResult } from '@/components/host/lists'
import { handOverRows } from '@/components/host/printing'
import { listName } from '@/components/host/record-names'
import { textOf } from '@/lib/format/text'
import { countText } from '../core/count-text'
import type { GridFeature } from '../grid'
import { mostExportedRows } from './exporting'
import { wholeList } from './whole-list'

export interface Report {
  /** Opens the server's analysis of the grid's rows. */
  showRep(): Promise<void>
}

interface ReportRows {
  /** By this key the server knows the rows. */
  key: string
  /** They were sent, and are no list that the server has read itself. */
  isSent: boolean
}

export const report: GridFeature<Report> = (grid) => {
  /** Has the server keep rows of the page. */
  async function send(data: unknown, cols?: object): Promise<string> {
    const guid = uuid()
    const fields = { data: JSON.stringify(data ?? []), ...(cols && { cols: JSON.stringify(cols) }), guid }
    // A refusal ends the sending here, so no key is returned and no report is opened for rows that
    // the server has not kept.
    accepted(await callOperation('Sysrun_savemddata', fields))
    return guid
  }

  const plainColumns = () => Object.values(columnsByField(grid.config.cols)).filter(grid.isOpenData)

  function describedColumns(): object {
    const columns = plainColumns()
    const titleOf = columnTitles(columns)
    return Object.fromEntries(
      columns.map((column) => [column.field, { title: titleOf(column), dbtype: shownAs(column) }]),
    )
  }

  /** The rows with the names that the grid shows for codes. Numbers and dates stay as they are, to be reckoned with. */
  function namedRows(rows: readonly Row[]): Row[] {
    const columns = plainColumns().filter((column) => shownAs(column) === 'text')
    return rows
      .filter(isLine)
      .map(toRaw)
      .map((row) => {
        const named = { ...row }
        // A row can hold fields that no remaining column describes, so leaving out the columns is
        // not enough: the values are deleted from the copy as well.
        for (const field of grid.withheldFields) Reflect.deleteProperty(named, field)
        for (const column of columns) {
          const { field = '' } = column
          const shown = grid.readableValue(row, column, row[field])
          // An empty or unchanged text leaves the stored value. A code 1 shown as "Alpha" is sent
          // as "Alpha", without any markup around it.
          if (typeof shown === 'string' && shown && shown !== row[field]) named[field] = wordsOf(shown)
        }
        return named
      })
  }

  /** Nothing where the user may analyse all fields of the grid. */
  function openFields(): string | undefined {
    const { withheldFields, config } = grid
    // One column may draw several fields, and several columns the same one. With a, cost, price
    // and off drawn, and cost and price withheld, the answer is "a,off".
    const fields = new Set(config.cols.flatMap(drawnFields))
    return withheldFields.size
      ? [...fields].filter((field) => !withheldFields.has(field)).join(',')
      : undefined
  }

  /** Has the server run the list's query once more and keep its rows; a failure was told by the host. */
  async function readList(): Promise<boolean> {
    const { listHost, config } = grid
    if (!listHost) return false
    // Asking for one row above the limit makes a list that exceeds it differ from one that just
    // reaches it.
    const page = isMadeHere(listHost, config) ? await grid.rowsForPaper(mostExportedRows + 1) : undefined
    const loaded = await new Promise<ListResult>((resolve) =>
      listHost.toPage(1, config.name, '1', resolve, openFields()),
    )
    // The page's rows are handed over only after the query has succeeded. If they are not taken,
    // the server's own reading still serves, which is why the answer below depends on `loaded`
    // alone.
    const isTaken = page && loaded?.bsuc && (await handOverRows(listHost, config, page, 'analysis'))
    // Other servers know nothing of the filters in the headers.
    if (loaded?.bsuc && grid.hiddenCount && !isTaken)
      toast.warning(countText('分析全部 {0} 条，未按表头筛选', Number(config.totalcount)))
    return !!loaded?.bsuc
  }

  async function rowsToReport(): Promise<ReportRows | undefined> {
    const { listHost, config, isRecordBody, props } = grid
    const source = config.datasource.toLowerCase()
    // A record's rows may hold entries that are not saved yet, so they are sent even if their
    // source is a list.
    if (isRecordBody || listHost?.bodyitems[source]?.type !== 'datalist') {
      const whole = grid.isPartOfList ? await wholeList(grid) : {}
      // Half a list would give wrong totals, so a failed reading ends the analysis.
      if (whole.hasFailed) return undefined
      const here = listHost?.data[source] ?? listHost?.remotedata[source] ?? grid.boundRows
      const rows: unknown = whole.rows ?? here
      const sent = Array.isArray(rows) ? namedRows(rows as Row[]) : rows
      return { key: await send(sent, describedColumns()), isSent: true }
    }
    if (server().edition === 'core' && props.pagetype === 'inner') {
      return { key: await send(namedRows(grid.boundRows)), isSent: false }
    }
    return (await readList()) ? { key: textOf(config.guid), isSent: false } : undefined
  }

  return {
    async showRep() {
      // This has to come before the rows are read, or the value still being typed would be
      // missing.
      grid.commitCell()
      const found = await withBusy('数据处理中', rowsToReport)
      if (!found) return
      const address = reportAddress(listName(grid.config.datasource), found)
      // Browsers may block a window that opens long after the click, hence the question and the
      // button that go along.
      await openLate(address, '分析已准备好，是否打开？', '打开')
    },
  }
}

function reportAddress(source: string, { key, isSent }: ReportRows): string {
  const { baseUrl, edition } = server()
  const sent = isSent ? '&vo=1' : ''
  // Framework servers take the key as `listkey` and the source within `queryid`; the others take
  // them as `flag` and `repcode`. Both parts are escaped, so "k&1" becomes "k%261" and stays one
  // parameter.
  return edition === 'framework'
    ? `${baseUrl}report/AnalyseRep.aspx?queryid=VREP_${addressPart(source)}${sent}&listkey=${addressPart(key)}`
    : `${baseUrl}mdrep/index?flag=${addressPart(key)}${sent}&repcode=${addressPart(source)}`
}
