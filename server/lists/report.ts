/*
 * Puts rows together in a cross table on a page that can be printed, copied into sheets and asked
 * again by other columns. One operation keeps rows that a page sends, by user and key; the other
 * finds those, or a list that the user has opened, and settles which fields to group and sum by.
 * `report` then reads the rows, has them put together and draws the page. Its form sends a new
 * choice as a fresh request, and for lists the name in `own` leads that request back to the same
 * selection.
 */
import { fixedText } from '../../common/rounding'
import { asSheetText } from '../../common/sheet-text'
import { isNumber, type ModelField } from '../company/model'
import type { Row, SqlValue } from '../core/database'
import {
  isRecordList,
  list,
  operation,
  record,
  refuse,
  required,
  text,
  type CallContext,
  type RawReply,
} from '../core/operation'
import { markup } from '../core/page'
import { mapInPieces } from '../core/pace'
import { crossTable, type CrossTable } from './cross-table'
import { analysisKey, seenLists, shownFields } from './lists'
import { createMemory } from '../core/memory'
import { paper } from './paper'
import { pageField, rowsOf, textsMarkup } from './printing'
import { between, shownText } from './workbook'

/** What can be analysed: the rows of a list, or those that a page has sent. */
interface Subject {
  title: string
  /** What its rows were filtered by, in words. */
  filter?: string
  /** By this name an open analysis goes on with its own rows, whatever else is analysed since. */
  own?: string
  /**
   * What the boxes offer. `read` is handed the few that were chosen, and its rows can be counted
   * on for those alone.
   */
  fields: ModelField[]
  read(fields: ModelField[]): Row[] | Promise<Row[]>
}

const sentRows = createMemory<Subject & { until: number }>(160_000_000)
const lifetime = 60 * 60 * 1000
export const mostAnalysedRows = 300_000
const tooManyRows = '数据量过大，不能分析'
const mostFields = 1000
const longestName = 200

export const reportOperations = [
  operation(
    'Sysrun_savemddata',
    {
      fields: { data: list, cols: record, guid: required },
      right: 'user',
      bodyLimit: 64 * 1024 * 1024,
    },
    async ({ data, cols, guid }, { user, now, requestSize }) => {
      const sent = data.filter(Boolean)
      const rows = isRecordList(sent) ? (sent as Row[]) : refuse('参数 data 不是有效的列表')
      const fields = await fieldsOf(cols as Described, rows)
      const subject = { title: '多维分析', fields, read: () => rows, until: now.getTime() + lifetime }
      sentRows.keep(user.code, guid, subject, requestSize)
    },
  ),
  operation(
    'analysereport',
    {
      fields: {
        queryid: text,
        repcode: text,
        listkey: text,
        flag: text,
        own: text,
        vo: text,
        by: text,
        across: text,
        sum: text,
        unit: text,
      },
      right: 'user',
      plain: true,
      page: true,
    },
    async ({ by, across, sum, unit, ...address }, context) => {
      await context.takeTurn()
      // `own` goes before the key that the page was first opened with: the form sends both, and
      // newer rows may stand under that key by now.
      const subject = findSubject(address.own || address.listkey || address.flag, context)
      const { fields } = subject
      // A blank or unknown name gives undefined, which later means no columns beside the total for
      // `across` and a count of rows for `sum`.
      const find = (name: string) => fields.find((field) => field.name === name)
      // Without a usable `by`, the first field with choices is taken, then the first text, then
      // whatever comes first: of an amount, a city and a coded state, the state.
      const first =
        find(by) ??
        fields.find(({ choices }) => choices) ??
        fields.find(isText) ??
        fields[0] ??
        refuse('没有可以分析的列')
      return report(
        subject,
        { by: first, across: find(across), sum: find(sum), unit: units.find(({ name }) => name === unit) },
        { ...address, own: subject.own ?? '' },
      )
    },
  ),
]

/**
 * Rows that were sent go before lists of the same key. A list is kept as its query, and its rows
 * are read when they are needed; keeping it again under `own` lets a later load take over the
 * plain key without touching this analysis.
 */
function findSubject(key: string, { db, user, now }: CallContext): Subject {
  const sent = sentRows.find(user.code, key)
  if (sent && sent.until > now.getTime()) return sent
  const seen = seenLists.find(user.code, analysisKey(key)) ?? seenLists.find(user.code, key)
  if (!seen || seen.time + lifetime <= now.getTime()) return refuse('分析数据已过期，请重新打开')
  // Just the first word of the key goes in, so the name stays the same when it comes back as a
  // key: "two" seen at 1700 gives "two 1700", and that gives "two 1700" again.
  const own = `${key.split(' ')[0]} ${seen.time}`
  const { page } = seen
  const { text, values } = seen.selection.from
  const size = text.length + JSON.stringify(values).length + (page?.size ?? 0)
  seenLists.keep(user.code, analysisKey(own), seen, size)
  const stored = shownFields(seen)
  return {
    title: seen.selection.source.title,
    filter: [seen.filter, page?.filter].filter(Boolean).join('  '),
    own,
    fields: [...stored, ...(page?.shown.flatMap((one, at) => pageField(one, at) ?? []) ?? [])],
    async read(fields) {
      // Columns that the page works out are among the subject's fields but not in the query, so
      // they are left out here.
      const own = stored.filter((field) => fields.includes(field))
      // One row more than allowed is asked for, so that 300,001 rows tell of too many without a
      // count.
      const { rows } = await rowsOf(seen, { db, user }, { limit: mostAnalysedRows + 1, fields: own })
      // Sums of a part would pass for those of all.
      return rows.length > mostAnalysedRows ? refuse(tooManyRows) : rows
    },
  }
}

const isText = (field: ModelField) => !!field.choices || !isNumber(field)

type Described = Record<string, { title?: unknown; dbtype?: unknown } | undefined>

/** The columns as the page described them, or the fields of its rows. */
function fieldsOf(described: Described, rows: Row[]): Promise<ModelField[]> {
  // Where the page describes no columns, those of the first row count; what later rows have beyond
  // them is left out.
  const names = Object.keys(described).length ? Object.keys(described) : Object.keys(rows[0] ?? {})
  if (names.length > mostFields || rows.length > mostAnalysedRows) refuse(tooManyRows)
  if (names.some(({ length }) => length > longestName)) refuse('列名太长，不能分析')
  return mapInPieces(
    names.filter((name) => !name.startsWith('sys_')),
    (name) => {
      const values = rows.map((row) => row[name] ?? '').filter((value) => value !== '')
      // A column of texts may hold codes, such as "0012".
      const isFigure = (value: unknown) =>
        typeof value === 'number' || (described[name]?.dbtype !== 'text' && !Number.isNaN(Number(value)))
      // One text makes the whole column text: "1.5" and 2 pass, "1.5" and "x" do not. `every` also
      // holds for no values at all, hence the look at the length.
      const isNumeric = values.length > 0 && values.every(isFigure)
      return {
        name,
        title: String(described[name]?.title || name).slice(0, longestName),
        type: isNumeric ? 'number' : 'text',
      }
    },
  )
}

type Option = Pick<ModelField, 'name' | 'title'>

/** What dates are put together by. A year has too many days to stand beside each other. */
const units: Option[] = [
  { name: 'yyyy-MM', title: '月' },
  { name: 'yyyy', title: '年' },
]

const isDay = (field?: ModelField) => field?.type === 'date' || field?.type === 'datetime'

/**
 * Fields must be the very objects in the subject's `fields`, as `read` and the boxes compare them
 * by identity. Undefined stands for no columns, a count of rows, and single days.
 */
interface Chosen {
  by: ModelField
  across: ModelField | undefined
  sum: ModelField | undefined
  unit: Option | undefined
}

async function report(subject: Subject, chosen: Chosen, address: Record<string, string>): Promise<RawReply> {
  const { title, filter = '', fields } = subject
  const { by, across, sum, unit } = chosen
  const used = [by, across, sum].filter((field) => field !== undefined)
  const rows = await subject.read([...new Set(used)])
  const heads = (field: ModelField) => {
    // Under a unit, dates are shown by its pattern and so fall together: 2026-10-05 and 2026-10-20
    // both read 2026-10.
    const shown = unit && isDay(field) ? { ...field, type: 'date' as const, datePattern: unit.name } : field
    return {
      textOf: (row: Row) => shownText(shown, valueOf(row, field)),
      areNumbers: !isText(field),
    }
  }
  // Instead of a table this may give a key of `tooMany`; the page is then drawn with that message
  // and its boxes, so that another column can be chosen. A measure that is blank or no number adds
  // 0.
  const table = await crossTable(rows, {
    by: heads(by),
    across: across && heads(across),
    measure: sum && ((row) => Number(valueOf(row, sum)) || 0),
  })
  const hidden = Object.entries(address).map(
    ([name, value]) => `<input type="hidden" name="${name}" value="${markup(value)}">`,
  )
  // A change sends the form at once and puts the box's name after "#". The next page focuses that
  // box, then writes its form's values into the address without the "#".
  return paper(
    title,
    `<form class="tools" autocomplete="off" onchange="this.action = '#' + event.target.name; this.submit()">${hidden.join('')}
      ${choice('by', '行字段', fields, by)}
      ${choice('across', '列字段', fields, across, '无')}
      ${isDay(by) || isDay(across) ? choice('unit', '日期', units, unit, '日') : ''}
      ${choice(
        'sum',
        '求和',
        fields.filter((field) => !isText(field)),
        sum,
        '行数',
      )}
    </form>
    <script>
      {
        const [tools] = document.forms
        // Whoever chooses by arrow keys goes on from there.
        tools.elements[location.hash.slice(1)]?.focus()
        history.replaceState(null, '', '?' + new URLSearchParams(new FormData(tools)))
        // Back leads to a page that was left by another choice.
        addEventListener('pageshow', () => tools.reset())
      }
    </script>
    <h1 data-text>${markup(title)}</h1>
    ${filter && `<p class="filter">${markup(filter)}</p>`}
    ${meaning(chosen)}
    ${typeof table === 'string' ? `<p class="filter" data-text>${tooMany[table]}</p>` : await tableMarkup(table, chosen)}
    ${copying}`,
    'any',
  )
}

/** What the figures are, for paper: it leaves out the boxes that say so. */
function meaning({ across, sum }: Chosen): string {
  const words = [across && ['列字段', across.title], ['求和', sum?.title ?? '行数']]
  const parts = words.flatMap((pair) =>
    pair ? pair.map((text) => `<span data-text>${markup(text)}</span>`).join(': ') : [],
  )
  return `<p class="filter on-paper">${parts.join(' &emsp; ')}</p>`
}

const tooMany = {
  columns: '列的取值太多，请选择其他列',
  lines: '行的取值太多，请选择其他列',
  texts: '行或列的文字太长，请选择其他列',
}

async function tableMarkup(
  { columns, rows, totals, total }: CrossTable,
  { by, across, sum }: Chosen,
): Promise<string> {
  // Without a precision up to two decimals are shown, with one exactly that many: 3.5 stays 3.5,
  // but reads 3.50 at a precision of 2.
  const digits = { minimumFractionDigits: sum?.precision ?? 0, maximumFractionDigits: sum?.precision ?? 2 }
  const { format } = new Intl.NumberFormat('en-US', digits)
  // Undefined means that no row meets here and leaves the cell blank, unlike a sum of 0. Rounding
  // comes first, so that `format` has just to write the digits.
  const number = (value: number | undefined) =>
    `<td class="number">${value === undefined ? '' : format(Number(fixedText(value, digits.maximumFractionDigits)))}</td>`
  // Without a column field the total alone is drawn, and the heads below must leave out the same
  // cells.
  const cells = (values: (number | undefined)[], all: number) =>
    (across ? values.map(number).join('') : '') + number(all)
  const heads = across
    ? columns
        .map((name) => `<th class="number"${markOf(name, across)}>${headMarkup(name, across)}</th>`)
        .join('')
    : ''
  const lines = await mapInPieces(
    rows,
    ({ name, values, total: all }) =>
      `<tr><td${markOf(name, by)}>${headMarkup(name, by)}</td>${cells(values, all)}</tr>`,
  )
  return `<div class="rows sheet"><table>
      <thead><tr><th data-text>${markup(by.title)}</th>${heads}<th class="number" data-text>合计</th></tr></thead>
      <tbody>${lines.join('')}</tbody>
      <tfoot><tr><th data-text>合计</th>${cells(totals, total)}</tr></tfoot>
    </table></div>`
}

/**
 * Numbers get no mark, so that sheets can reckon with them.
 */
const markOf = (name: string, field: ModelField) => (isText(field) ? asSheetText(name) : '')

const headMarkup = (name: string, field: ModelField) =>
  name ? textsMarkup(name.split(between), field) : '<span data-text>（空）</span>'

/**
 * Browsers copy a table without what sheets must know of its texts: they would make days of months, and lose the last
 * digits of long codes.
 */
const copying = `<script>
  addEventListener('copy', (event) => {
    const marked = getSelection()
    const within = (place, selector) =>
      [...place.querySelectorAll(selector)].filter(
        (one) => marked.containsNode(one, true) && one.getClientRects().length,
      )
    const rows = within(document, 'tr').map((row) => within(row, 'th, td'))
    if (rows.flat().length < 2) return
    const heads = within(document, 'h1, .filter')
    const lines = rows.map((cells) => {
      const parts = cells.map((cell) => {
        const side = cell.className ? ' align="right"' : ''
        return '<td' + side + ' style="' + (cell.getAttribute('style') ?? '') + '">' + cell.innerHTML + '</td>'
      })
      return '<tr>' + parts.join('') + '</tr>'
    })
    const table = '<table border="1" cellpadding="4" style="border-collapse: collapse">' + lines.join('') + '</table>'
    const texts = [...heads.map((head) => [head]), ...rows].map((line) => line.map((one) => one.innerText).join('\\t'))
    event.clipboardData.setData('text/html', heads.map((head) => '<p>' + head.innerHTML + '</p>').join('') + table)
    event.clipboardData.setData('text/plain', texts.join('\\r\\n'))
    event.preventDefault()
  })
</script>`

/** Rows that a page sent may hold anything. */
function valueOf(row: Row, { name }: ModelField): SqlValue {
  // Records and lists become JSON text: two equal ones then fall together, and none reads "[object
  // Object]".
  const value: unknown = row[name] ?? null
  return typeof value === 'object' && value !== null ? JSON.stringify(value) : (value as SqlValue)
}

/**
 * `chosen` must be one of `fields` itself, not a copy, to be marked as selected. The option for
 * `none` sends a blank, which finds no field or unit.
 */
function choice(
  name: string,
  title: string,
  fields: readonly Option[],
  chosen: Option | undefined,
  none?: string,
): string {
  const options = fields.map(
    (field) =>
      `<option value="${markup(field.name)}"${field === chosen ? ' selected' : ''} data-text>${markup(field.title)}</option>`,
  )
  const first = none ? `<option value="" data-text>${none}</option>` : ''
  return `<label><span data-text>${title}</span> <select name="${name}">${first}${options.join('')}</select></label>`
}
