/*
 * Yields, one message at a time, the reasons why a record can't be saved or passed on. The checks
 * are generators that run in a fixed order over the head, the bodies, long texts and attachments,
 * and each one works only as far as its caller reads. Several of them also move the cursor to the
 * fault just before they yield, so whoever stops at a message leaves the user standing at its
 * field. Faults in lines come from the bodies handed in, where a row carries its place among all
 * rows, counted from 0, and the messages add 1.
 */
import { isBlank } from '@common/blank'
import {
  columnsByField,
  isOff,
  type ControlDescriptor,
  type GridColumn,
  type TableDescriptor,
} from '@common/design'
import { dataField } from '@common/fields/column-kinds'
import { longestText } from '@common/input-limits'
import { say } from '@common/sentence'
import { isLine } from '@/lib/lines'
import { getLang } from '@/lib/translation'
import { demandedIn, demandsOf, isClosedToApprover } from '../approval/step-rules'
import { shownGrid } from '../bodies'
import { columnTitles } from '../column-names'
import { moveCursor, moveToLine } from '../cursor'
import { isUnfilled } from '../field-rules'
import type { FormHost } from '../host'
import { inputsOnPage } from '../on-page'
import { headInputsOf, withParts } from '../parts'
import type { UploadControl } from '../registries'
import { cellSources } from './cell-sources'
import { askedInLines, isAsked, lineFaults } from './line-rules'
import { bodiesNow, type SavedBody } from './request'
import {
  areHidden,
  fileFieldOf,
  lacksFile,
  missingLineFiles,
  unsentFiles,
  uploadFaults,
  uploadsOf,
} from './uploads'

type Check = (host: FormHost, bodies: readonly SavedBody[]) => Iterable<string>

/**
 * The order decides which problem the user hears of first: the plain rules of the head come before
 * anything about lines, and missing files come last.
 */
const checks: readonly Check[] = [
  headRules,
  approverHead,
  savedBodies,
  longTexts,
  (host, bodies) => uploadFaults(unsentFiles(host, bodies)),
  headAttachments,
  lineAttachments,
  attachmentClasses,
]

/** What keeps a record from being saved, found one after another: who takes the first one stops the search there. */
export function* saveProblems(host: FormHost, bodies: readonly SavedBody[]): Generator<string> {
  // A check doesn't begin before the one ahead of it is exhausted, so a caller that stops early is
  // spared the cursor moves of the later ones.
  for (const check of checks) yield* check(host, bodies)
}

/**
 * The same of a stored record before it goes on to others: its fields may have become required since. All lines count
 * that people can change here, and not only those that they have changed.
 */
export function* contentProblems(host: FormHost): Generator<string> {
  // Places are given before the filter, so they still count rows that are no lines: with lines at
  // 0 and 2 and a blank row between them, the second is reported as row 3. A body that isn't sent
  // gets no rows here but keeps `all`, by which its emptiness is judged.
  const wholeBody = (body: SavedBody): SavedBody => ({
    ...body,
    rows: body.all
      .map((row, place) => ({ row, place, sent: row }))
      .filter(({ row }) => body.isSent && isLine(row)),
  })
  host.ensureRules()
  yield* headRules(host)
  yield* savedBodies(host, bodiesNow(host).map(wholeBody))
}

function* headRules(host: FormHost): Generator<string> {
  // Emptied first, because whatever stands in it after a failed validation is joined into one
  // message, and texts of an earlier attempt would come along.
  host.formError = []
  if (host.checkValidate()) return
  leadToFault(host)
  yield host.formError.join('\n')
}

/** As with the cells of a grid, the cursor goes to the first field that stops the save. */
function leadToFault(host: FormHost): void {
  const isWrong = ({ field = '' }: ControlDescriptor) => host.fieldErrors[field]
  moveCursor(host, inputsOnPage(host).find(isWrong))
}

/** What the approver at work has to fill in. */
function* approverHead(host: FormHost): Generator<string> {
  const { isapproving, approvehead, headitems, data } = host
  if (!isapproving) return
  for (const field of approvehead.require ?? []) {
    if (!headitems[field]) yield getLang(say`表头字段${field}不存在`)
  }
  for (const field of demandedIn(demandsOf(host), data)) {
    if (isUnfilled(data[field])) yield getLang(say`表头字段${headitems[field]?.title ?? field}不能为空`)
  }
}

function* savedBodies(host: FormHost, bodies: readonly SavedBody[]): Generator<string> {
  for (const body of bodies) {
    const { name, grid, rows } = body
    // Neither this nor the next message ends the work on the body: a caller that reads on gets the
    // later ones too.
    if (!(name in host.data)) yield getLang(say`表体${name}不存在`)
    if (!Array.isArray(host.data[name])) yield getLang(say`表体${name}类型不正确，应为数组`)
    if (grid) {
      yield* requiredCells(host, grid, body)
      if (host.isapproving) yield* approverCells(host, grid, rows)
    }
    const { bempty, desc = '' } = host.bodyitems[name] ?? {}
    for (const { row, place, input, isEmpty } of lineFaults(host, body)) {
      // Before the yield, or a caller that takes only this message would leave the cursor
      // elsewhere.
      moveToLine(host, row, input.field ?? '')
      const [title, label] = [desc || name, input.title || (input.field ?? '')]
      yield isEmpty
        ? emptyCell(title, place, label)
        : getLang(say`表体${title}第${place + 1}行[${label}]格式不正确`)
    }
    // While approving, a body without columns that approvers may edit isn't asked for lines, as
    // they couldn't add what is missing. Otherwise `all` counts and not `rows`, so a stored line
    // that nobody changed is enough.
    const isClosed = host.isapproving && !grid?.approveeditablecols?.length
    if (bempty === '0' && !isClosed && !body.all.some(isLine)) yield getLang(say`表体${desc}不能为空`)
  }
}

function* requiredCells(host: FormHost, grid: TableDescriptor, body: SavedBody): Generator<string> {
  const known = columnsByField(grid.cols)
  const shown = shownGrid(host, grid)
  // A hidden column demands nothing of a field that another one shows, and none that a condition hides demands anything.
  const counts = (column: GridColumn) =>
    isBlank(column.visibleformula)
      ? !isOff(column.visible) || known[column.field ?? ''] === column
      : (shown?.isInRowForm(column) ?? false)
  // Only a literal true in `allownull` frees a column: one that leaves it out is required.
  const required = grid.cols.filter(
    (column) => dataField(column) && column.allownull !== true && counts(column),
  )
  const titleOf = columnTitles(grid.cols)
  for (const { row, place, input } of askedInLines(host, body, required)) {
    const { field = '' } = input
    // The column only makes the cell a candidate; whether it is demanded is settled for each row,
    // so the same column may be required in one line and not in the next.
    if (!isBlank(row[field]) || !isAsked(host, field, body.name, row)) continue
    shown?.showAgain(field)
    const sources = cellSources(host, grid, field)
    // A cell that is worked out from others takes no typing, so the cursor goes to the first of
    // its sources. Without sources it goes to the cell itself.
    shown?.leadTo(row, sources?.[0] ?? field)
    const problem = emptyCell(grid.title || grid.name, place, titleOf(input) || field)
    // An empty list of sources still counts as one here and brings the advice to ask the designer;
    // only undefined leaves the plain message.
    yield sources ? `${problem}\n${adviceOn(grid, sources)}` : problem
  }
}

/** What the user can do about a cell that takes no typing. */
function adviceOn(grid: TableDescriptor, sources: readonly string[]): string {
  if (!sources.length) return getLang('该列不能直接填写，应由程序填入，请联系设计人员')
  const names = sources.map((field) => `[${getLang(labelOf(grid, field))}]`).join('')
  // The names are given by a function because `replaceAll` would read signs such as `$&` in a
  // column title as a pattern. Both places in the sentence get the same names, such as [A][B].
  return getLang('该列由{0}自动得出，请检查{0}').replaceAll('{0}', () => names)
}

function* approverCells(host: FormHost, grid: TableDescriptor, rows: SavedBody['rows']): Generator<string> {
  // Asked for once per grid, then applied to each row, since what is demanded may depend on what
  // the row holds.
  const demands = demandsOf(host, grid.datasource)
  for (const { row, place } of rows) {
    for (const field of demandedIn(demands, row)) {
      if (!isBlank(row[field])) continue
      shownGrid(host, grid)?.leadTo(row, field)
      yield emptyCell(grid.title || grid.name, place, labelOf(grid, field))
    }
  }
}

/** What the server would refuse after megabytes were sent. What was there before may stay. */
function* longTexts(host: FormHost): Generator<string> {
  const { data, headbefore, headitems } = host
  const titles = new Map(headInputsOf(host).map((control) => [control.field, control.title]))
  for (const [field, { title, length = longestText }] of Object.entries(headitems)) {
    const value = data[field]
    // A text of exactly the permitted length passes: with a length of 10, the eleventh character
    // is too many. An overlong text that equals the one in `headbefore` is let through, so that
    // old records can still be saved.
    if (typeof value !== 'string' || value.length <= length || value === headbefore[field]) continue
    yield getLang(say`“${titles.get(field) || title}”太长，最多 ${length} 个字`)
  }
}

function labelOf({ cols }: TableDescriptor, field: string): string {
  const column = columnsByField(cols)[field]
  return (column && columnTitles(cols)(column)) || field
}

const emptyCell = (title: string, place: number, label: string) =>
  getLang(say`表体${title}第${place + 1}行[${label}]不能为空`)

const missingFile = (title: string) => getLang(say`附件${title}未上传`)

function* headAttachments(host: FormHost): Generator<string> {
  const rules = withParts(host).flatMap(({ headattachment }) => Object.entries(headattachment))
  for (const [field, { notempty, title }] of rules) {
    if (!notempty || !lacksFile(host, field) || isClosedToApprover(host, field)) continue
    // Controls that belong to a line are left out, even if their file field has the same name;
    // lines are dealt with in `lineAttachments`.
    const controls = uploadsOf(host).filter(({ config, row }) => !row && fileFieldOf(config) === field)
    if (!areHidden(host, controls)) yield missingFile(title)
  }
}

function* lineAttachments(host: FormHost, bodies: readonly SavedBody[]): Generator<string> {
  for (const { title, place } of missingLineFiles(host, bodies))
    yield getLang(say`第${place + 1}行附件${title}未上传`)
}

function* attachmentClasses(host: FormHost): Generator<string> {
  for (const owner of withParts(host)) {
    for (const [name, rule] of Object.entries(owner.attachment)) {
      if (!name.startsWith('att_') || !rule || !('notempty' in rule) || !rule.notempty) continue
      // Lines may have classes of the same code, and answer for their own files.
      const isOfClass = ({ classCode, row }: UploadControl) => !row && name === `att_${classCode || 'file'}`
      // A class without a code goes by `att_file`, one with the code A1 by `att_A1`.
      const controls = classUploads(host).filter(isOfClass)
      // One file in any control of the class is enough, however many controls share it.
      if (!controls.some(({ fileList }) => fileList.length) && !areHidden(host, controls))
        yield missingFile(rule.title)
    }
  }
}

/** The controls with many files, which the record doesn't name one by one. */
export const classUploads = (host: FormHost): UploadControl[] =>
  uploadsOf(host).filter(({ classCode }) => classCode !== undefined)
