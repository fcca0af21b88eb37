/*
 * Turns the sheets of a workbook into rows for a form's grids, and writes the empty template that
 * users fill in. Both need the form's metadata, which is asked for once and shared. A read file
 * passes from sheets to bodies, by sheet name or else by headings, then to rows by the places of
 * the headings, and ends in one reactive object with its preview tables and notes. When a sheet
 * counts in thousands, say, the same file is read a second time with the columns that the user
 * picked. A reading that fails leaves the former result in place.
 */
import { markRaw, reactive } from 'vue'
import type { CellContent } from '@common/cell-content'
import { isOn, type GridColumn, type TableDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { readNumber } from '@common/read-number'
import { storedNumber } from '@common/rounding'
import type { Alias, FieldInfo } from '@common/wire/import-fields'
import { asMarkup } from '@/kit/escape'
import { withBusy } from '@/lib/busy'
import { saveFile } from '@/lib/files/save'
import { isLine } from '@/lib/lines'
import { alertBox, toast } from '@/lib/messages'
import { accepted, callOperation } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'
import { getLang, inEveryLanguage, listed } from '@/lib/translation'
import { readWorkbook, sheetNames, unreadable, writeTitles, type Sheet } from '@/lib/workbook'
import type { BodyRow, FormHost, Row } from '@/components/host'
import { gridOf, rowsOf, sourceOf } from '@/components/host/bodies'
import type { CountedColumn } from '@/components/host/imports/batch-import'
import { choiceRows } from '@/components/host/column-names'
import { exportedColumns, fieldSheet, gridSheet, labelFault, labelOf } from './columns'
import { readHeader, type Header } from './header'
import { omittedNotes, type ImportNote } from './notes'
import { previewTable } from './preview'
import { otherwiseComputed, readRows } from './read-rows'

/** Rows of a workbook on their way into the form's grids. */
export interface Importer {
  /**
   * One entry for each body. Their order is also the order of the sheets in the template.
   */
  arralias: Alias[]
  arrmeta: FieldInfo[]
  /** What was read, by data source. */
  arrbodydata: Record<string, BodyRow[]>
  /** The columns that the file counts in thousands, say, until the user has said whether to multiply them. */
  countedColumns: CountedColumn[]
  /**
   * After a reading the first note is about lines that get replaced. Notes with no names stay in
   * the list too.
   */
  notes: ImportNote[]
  /**
   * The file chosen last. It goes back to the former one when reading fails.
   */
  file?: File
  /** The tables that show it; bodies without rows have none. */
  tables: TableDescriptor[]
  loadMeta(): Promise<void>
  doExport(): Promise<void>
  /**
   * Fields in multiplied are written as "source.field", for example "lines.done", as
   * countedColumns has them.
   */
  choose_file(file: File, multiplied?: readonly string[]): Promise<void>
  /** Reads the file again, with the numbers of these columns multiplied. */
  multiplyColumns(fields: readonly string[]): Promise<void>
}

interface Body {
  source: string
  /** What its sheet is called, in every language. */
  names: string[]
  fields: FieldInfo[]
  /**
   * Missing when the form has no grid for the body. Its sheet in the template then lists the plain
   * fields, and nothing is read into it.
   */
  grid?: { columns: GridColumn[]; exported: GridColumn[] }
}

/**
 * The source goes before the field, since two bodies may have fields of the same name. Read
 * compares multiplied fields with this very form.
 */
const countedOf = (source: string, { counted }: Header): CountedColumn[] =>
  [...counted].map(([column, own]) => ({
    ...own,
    field: `${source}.${column.field ?? ''}`,
    title: getLang(labelOf(column)),
  }))

/** The rows of a sheet, with all zeros of the columns that are to be multiplied. */
function writtenOut({ rows, places, counted }: Header, isMultiplied: (column: GridColumn) => boolean) {
  // Keyed by the place in the sheet, so that columns which share a heading have their cell
  // multiplied once.
  const factors = new Map(
    [...counted].flatMap(([column, { factor }]) =>
      isMultiplied(column) ? [[places.get(column), factor]] : [],
    ),
  )
  if (!factors.size) return rows
  // Array.from calls this with each cell and its index, which is the place, and it visits gaps in
  // the array too.
  const cellOf = (cell: CellContent, place: number) => {
    const factor = factors.get(place)
    const number = factor && readNumber(cell)
    // Zero, blanks and texts that are no number stay as they are. With the factor 1000 a cell of
    // 1.1 becomes 1100.
    return number ? storedNumber(number * factor) : cell
  }
  return rows.map((row) => ({ ...row, cells: Array.from(row.cells, cellOf) }))
}

/** The sheets by their bodies. One that a grid has exported has a name of its own: its headings tell where it belongs. */
function sheetsByBody(sheets: readonly Sheet[], bodies: readonly Body[]): Map<string, Header> {
  // A body takes one sheet at most, and each sheet must find a body: otherwise the whole file is
  // refused, even when other sheets fit.
  const found = new Map<string, Header>()
  for (const sheet of sheets) {
    const { name } = sheet
    // A sheet name in any language outweighs all headings. Without it the number of matched
    // columns counts: 3 in one body beat 1 in another.
    const candidates = bodies.map(({ source, names, grid }) => {
      const header = readHeader(sheet, grid?.columns ?? [], grid?.exported ?? [])
      return { source, names, header, fit: names.includes(name) ? Infinity : header.places.size }
    })
    const most = Math.max(...candidates.map(({ fit }) => fit))
    // With no match at all the best stays undefined. With no bodies the maximum is -Infinity,
    // which ends the same way.
    const [best, ...others] = most > 0 ? candidates.filter(({ fit }) => fit === most) : []
    if (!best || found.has(best.source)) throw new Error(unreadable)
    // Two bodies fit equally well, so the user has to decide by naming the sheet.
    if (others.length) {
      const names = [best, ...others].map((body) => getLang(body.names[0] ?? ''))
      throw new Error(`${getLang('请把工作表改名为要导入的明细')}: ${listed(names)}`)
    }
    found.set(best.source, best.header)
  }
  return found
}

const manyRows = 2000

export function createImporter(
  form: Pick<FormHost, 'gridControls' | 'remotedata'> &
    Partial<Pick<FormHost, 'dataRules' | 'importcheck'>> & { data: Row },
  { formid, title }: { formid: string; title: string },
): Importer {
  const fieldsOf = (source: string) => importer.arrmeta.filter(({ calias }) => calias === source)

  /** Every body with its sheet's names, and its grid when the form has one. */
  const bodies = (): Body[] => {
    const titles = importer.arralias.map(({ ctabtitle }) => inEveryLanguage(ctabtitle))
    // Sheet names are made for all bodies of one language together, as doExport makes them, so a
    // template's sheet is found by its name. The result is by language first and is turned round
    // below, to give each body its names.
    const names = titles[0]?.map((_, language) => sheetNames(titles.map((all) => all[language] ?? ''))) ?? []
    return importer.arralias.map(({ calias }, place) => {
      const fields = fieldsOf(calias)
      const grid = gridOf(form, calias)
      return {
        source: calias,
        names: names.map((inOne) => inOne[place] ?? ''),
        fields,
        grid: grid && { columns: grid.cols, exported: exportedColumns(grid, fields) },
      }
    })
  }

  // True for a column whose remote choices failed to load and has no rows of them. Its names can't
  // be turned into values, so importing them would store names where codes belong.
  function isUnread(column: GridColumn): boolean {
    const { faults = [], sourceOf: nameOf } = form.dataRules ?? {}
    const { bremote, datasource } = fieldOf(column).settings
    const isFailed = [...faults].some((code) => (nameOf?.(code) ?? code) === datasource)
    return isFailed && isOn(bremote) && !choiceRows(column, form.remotedata).length
  }

  function read(
    sheets: readonly Sheet[],
    multiplied?: readonly string[],
  ): Pick<Importer, 'arrbodydata' | 'countedColumns' | 'notes'> {
    const known = bodies()
    const found = sheetsByBody(sheets, known)
    const headers = [...found.values()]
    // Collected before anything is deleted, because the notes name these columns later. Without a
    // place a column gives no values, and its field is missing from the rows instead of being
    // blank.
    const unread = headers.flatMap(({ places }) => [...places.keys()].filter(isUnread))
    for (const column of unread) for (const { places } of headers) places.delete(column)
    const rows = known.flatMap(({ source, grid }) => {
      if (!grid) return []
      // A grid without a sheet gets an empty list. A body without a grid gets no entry.
      const header = found.get(source)
      if (!header) return [[source, []]]
      const isMultiplied = ({ field = '' }: GridColumn) => !!multiplied?.includes(`${source}.${field}`)
      return [[source, readRows(writtenOut(header, isMultiplied), header.places, form.remotedata)]]
    })
    // Needed before the notes, which compare these values with what the form computes.
    const arrbodydata = Object.fromEntries(rows) as Importer['arrbodydata']
    return {
      arrbodydata,
      countedColumns: multiplied ? [] : [...found].flatMap(([source, header]) => countedOf(source, header)),
      notes: [
        ...omittedNotes({
          hidden: headers.flatMap(({ omitted }) => omitted.hidden),
          others: headers.flatMap(({ omitted }) => omitted.others),
        }),
        { text: '以下列没有对应的字段，不会导入', names: headers.flatMap(({ lost }) => lost) },
        {
          text: '以下列的选项没有加载成功，不会导入。请刷新页面后重新导入',
          names: unread.map((column) => getLang(labelOf(column))),
        },
        { text: '以下单元格是错误值，不会导入', names: headers.flatMap(({ errors }) => errors) },
        {
          text: '以下单元格的公式没有计算结果，请用表格软件打开并保存后再导入',
          names: headers.flatMap(({ unsolved }) => unsolved),
        },
        {
          text: '以下单元格的数字超过 15 位，表格软件没有保留末尾几位，不会导入。请把单元格设为文本后重新填写',
          names: headers.flatMap(({ cut }) => cut),
        },
        {
          text: '以下数字与表单计算的不同，导入后以表单为准',
          names: [...found].flatMap(([source, header]) =>
            otherwiseComputed(header, arrbodydata[source] ?? []),
          ),
        },
      ],
    }
  }

  // Takes the rows as an argument, since it runs before they are put into the importer.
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

  /** The lines of the record that the import writes over, or deletes when it takes the rows unchecked. */
  function replacedNote(): ImportNote {
    // Reads the tables and rows of the importer, so it must run after a new reading has been
    // assigned.
    const names = importer.tables.flatMap(linesUnder)
    return form.importcheck === false
      ? { text: '以下已有的行会被删除', names }
      : { text: '以下已有的行会被覆盖', names, advice: '文件中为空的单元格保留原值' }
  }

  function linesUnder({ name, title = '' }: TableDescriptor): string[] {
    const grid = gridOf(form, name)
    const present = grid ? rowsOf(form.data, sourceOf(grid)) : []
    // An unchecked import deletes all lines, so an undefined count lets slice take every row.
    // Otherwise only as many rows as the file brings are written over.
    const count = form.importcheck === false ? undefined : importer.arrbodydata[name]?.length
    // The place of the last filled line, counted from 1. With 3 stored lines and 2 imported rows
    // this gives 2, shown as "1–2"; blank rows at the end don't count.
    const last = present.slice(0, count).reduce((last, row, place) => (isLine(row) ? place + 1 : last), 0)
    return last ? [`${getLang(title)} ${last > 1 ? `1–${last}` : last}`] : []
  }

  /** One answer is enough; after a failure the next command asks again. */
  let meta: Promise<void> | undefined

  async function askMeta(): Promise<void> {
    try {
      const reply = accepted(await callOperation('sysrun_vouchermeta', { formid }))
      importer.arrmeta = reply.result ?? []
      importer.arralias = reply.result1 ?? []
    } catch (error) {
      // Forgets the failed promise, which would otherwise be handed to each later command.
      meta = undefined
      throw error
    }
  }
  // Commands that come while the request is under way wait for the same promise.
  const metaLoaded = () => (meta ??= askMeta())

  const importer: Importer = reactive({
    arralias: [],
    arrmeta: [],
    arrbodydata: {},
    countedColumns: [],
    notes: [],
    tables: [],

    async loadMeta() {
      if (!formid) return alertBox('导入模板formid不存在')
      try {
        // A failure is only told here, since export and import ask for the metadata again.
        await metaLoaded()
      } catch (error) {
        tellFailure(error, 'note')
      }
    },

    async doExport() {
      await withBusy('正在导出...', async () => {
        await metaLoaded()
        const known = bodies()
        // Only the exported columns of grids are checked. An empty fault drops out, and a single
        // real one stops the whole template.
        const faults = known.flatMap(({ grid }) => (grid && labelFault(grid.exported)) || [])
        for (const fault of faults) toast.warning(asMarkup(fault))
        if (faults.length) return
        const names = sheetNames(importer.arralias.map(({ ctabtitle }) => getLang(ctabtitle)))
        // Names, bodies and aliases share one order, so the place finds the name.
        const [first, ...others] = known.map(({ fields, grid }, place) => {
          const name = names[place] ?? ''
          return grid ? gridSheet(name, grid.exported) : fieldSheet(name, fields)
        })
        if (first) saveFile(`${getLang(title || '导入模板')}.xlsx`, await writeTitles(first, others))
      })
    },

    async choose_file(file, multiplied) {
      // Kept for the case that the new file can't be read.
      const { file: former } = importer
      // Set before the first await, so that the check below can tell whether a later choice has
      // replaced this one.
      importer.file = markRaw(file)
      const found = await withBusy('数据导入中...', async () => {
        await metaLoaded()
        return read(await readWorkbook(file), multiplied)
      })
      // Another file may have been chosen meanwhile.
      if (importer.file !== file) return
      // The preview still shows the former one.
      if (!found) return void (importer.file = former)
      // Rows, questions, notes and tables change together, so that the preview doesn't mix two
      // files.
      Object.assign(importer, found, { tables: tablesOf(found.arrbodydata) })
      importer.notes.unshift(replacedNote())
      const counts = Object.values(found.arrbodydata).map((rows) => rows.length)
      if (!counts.some(Boolean)) toast.warning('文件中没有可导入的数据')
      // Counted for each body by itself, and exactly 2000 rows give no warning.
      if (counts.some((count) => count > manyRows)) toast.warning('数据量超过2000，建议分次导入')
    },

    // Without fields the rows stay as read and only the question goes away. Otherwise the whole
    // file is read again, and that reading asks nothing more.
    async multiplyColumns(fields) {
      if (importer.file && fields.length) await importer.choose_file(importer.file, fields)
      else importer.countedColumns = []
    },
  })
  return importer
}
