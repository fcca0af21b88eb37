import { reactive, toRaw } from 'vue'
import { isBlank } from '@common/blank'
import { isOn, type ControlDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { withBusy } from '@/lib/busy'
import { bMobile } from '@/lib/environment'
import { isLine } from '@/lib/lines'
import { toast } from '@/lib/messages'
import { tellLimited } from '@/lib/typing'
import { bodyOf, gridNamed, holdsRow, keyFieldOf } from './bodies'
import type { BodyItem, BodyRow, FormHost, Host, FormFeature, Row } from './host'
import { followDay, isOfTheDay } from './of-the-day'
import { beginningRow, isHeadChanged } from './record/changes'
import { checkLateDefaults, defaultOf, hasDefault } from './record/defaults'
import { isNews } from './record/ready-lines'
import { headKeep } from './record/field-values'
import { beginEntry, momentsOf, newMoment } from './record/written'
import { bodyReferences, headReferences, typedReference, type Reference } from './refer/reference-list'
import { complete, type Completed, type Completion } from './refer/complete'
import { pickedNow } from './refer/picked'
import {
  askOnce,
  fillPicked,
  lookUp,
  referCondition,
  referPairs,
  replacedRow,
  type ReferRequest,
} from './refer'

/** Values that come from a row of a reference list. */
export interface References {
  /** Scripts set it to keep all references as they are. */
  bquarnel: boolean
  /** In a reference form: the request whose rows are being written, and the end of that. */
  takingOver: { request: ReferRequest; end: Promise<unknown> } | undefined
  /** In a reference form: writes the chosen rows back into the opener and closes. */
  referConfirm(row?: Row): Promise<void>
  /** The list that was opened for a typed text is closed: where nothing was picked, what the text had replaced comes back. */
  referClosed(request: ReferRequest): Promise<void>
  /**
   * Asks the server again for what depends on reference fields: of the head, or of a grid's rows. Of some lines fields
   * were written that no script has heard of: it does when all is there.
   */
  setReferFieldValues(
    isHead: boolean,
    fields?: string[] | null,
    gridName?: string,
    rows?: BodyRow[],
    unheard?: ReadonlyMap<BodyRow, readonly string[]>,
  ): Promise<void>
  /** Brings the other fields of the reference defaults of body items. False when the server has not answered for all. */
  setBodyDefValue(): Promise<boolean>
  setAppReferData(): void
}

export const references: FormFeature<References> = (host) => ({
  bquarnel: false,
  takingOver: undefined,

  async referConfirm(given) {
    const request = host.formpara as ReferRequest
    const selected = host.userdata.selection ?? []
    const isCustom = request.userpara?.optype === 'custom'
    const rows = isCustom
      ? [given ?? selected[0]].filter((row) => row !== undefined)
      : given
        ? (host.refergrid?.takenWith?.(given) ?? [given])
        : [...selected]
    if (!rows.length && !isCustom) return toast.warning('未选择任何数据')
    if (request.bhead && !isOn(request.multisel) && rows.length > 1) return toast.warning('只能选择一条数据')

    const before = host.takingOver
    // What is pressed twice happens once.
    if (before?.request === request) return
    const end = withBusy(
      '数据处理中',
      async () => {
        await before?.end
        return takeOver(host, request, rows)
      },
      maskDelay,
    )
    host.takingOver = { request, end }
    const isTaken = await end
    if (host.takingOver.request === request) host.takingOver = undefined
    // Its user may have closed it, and opened it for another field.
    if (isTaken && host.formpara === request && host.options.around?.isOpen() !== false) host.close()
  },

  async referClosed(request) {
    const { bhead, refconfig, currentfield, fieldname, griddata, rowindex = 0, reffield, retfield } = request
    const head = isOn(refconfig?.isfilter) ? host.filterdata : host.data
    const record = bhead ? head : Array.isArray(griddata) ? griddata[rowindex] : griddata
    const field = (bhead ? currentfield : fieldname) ?? ''
    const row = record && !isLocked(request) && replacedRow(record, field, referPairs(reffield, retfield))
    if (!row) return
    const { undoEntry } = callerOf(request) ?? {}
    await host.pending.during<unknown>(() =>
      undoEntry
        ? undoEntry({ row: record, field }, newMoment())
        : (bhead ? fillHead : fillRows)(host, request, [row]),
    )
  },

  async setReferFieldValues(isHead, fields, gridName = '', rows = [], unheard) {
    if (host.bquarnel) return
    await host.pending.during(() =>
      isHead ? refreshHead(host, fields) : refreshRows(host, gridName, rows, fields, unheard),
    )
  },

  async setBodyDefValue() {
    let isWhole = true
    const ask = askOnce(async (question) => {
      const found = await lookUp(question)
      if (found === 'lost') isWhole = false
      return found
    })
    const completeItems = (items: Record<string, BodyItem>) => {
      const row: Row = Object.fromEntries(Object.entries(items).map(([name, { value }]) => [name, value]))
      const references = bodyReferences(items, []).map((one) => ({ ...one, empties: () => [] }))
      return complete(row, references, {
        ask,
        keyOf: (value) => host.transLateValue(value),
        onWritten(written) {
          for (const name of written) if (items[name]) items[name].value = row[name]
        },
      })
    }
    await Promise.all(Object.values(host.bodyitems).map(({ items }) => completeItems(items)))
    return isWhole
  },
  setAppReferData() {},
})

const callerOf = ({ refervue, referctl }: ReferRequest) => refervue ?? referctl

/** The record may have been saved or locked while its list was open. */
function isLocked(request: ReferRequest): boolean {
  const caller = callerOf(request)
  return caller?.isOpen === false || caller?.canWriteCell?.({}, request.fieldname ?? '') === false
}

/** Whether all rows that were picked are taken over, and not one alone. */
export function takesSeveral({ bhead, multisel, rowindex = 0, fromtmp, userpara }: ReferRequest): boolean {
  if (bhead || userpara?.optype === 'custom') return isOn(multisel)
  return rowindex >= 0 && (fromtmp === '0' || bMobile())
}

const maskDelay = 200

/** False when nothing was written: the user has read why, and may pick again. */
async function takeOver(window: Host, request: ReferRequest, picked: Row[]): Promise<boolean> {
  const { parent: opener, pending } = window
  const ledger = opener?.pending ?? pending
  const record = opener?.record
  const rows = await ledger.during(() => pickedNow(window, request, picked))
  if (!rows) return false
  const { bhead, userpara } = request
  if (userpara?.optype === 'custom') {
    if (typeof userpara.obj === 'function') userpara.obj(rows[0])
  } else if (isLocked(request)) toast.warning('浏览状态,不能操作')
  // By a slow answer the page may have gone on to another record, whose filters are the same.
  else if (opener && (opener.record === record || isOn(request.refconfig?.isfilter)))
    await ledger.patient(ledger.during(() => (bhead ? fillHead : fillRows)(opener, request, rows)))
  return true
}

async function fillHead(opener: Host, request: ReferRequest, rows: Row[]): Promise<void> {
  const { reffield, retfield, keyfield, multisel, refconfig, currentfield = '', inputval } = request
  const pairs = referPairs(reffield, retfield)
  const isFilter = isOn(refconfig?.isfilter)
  const target = isFilter ? opener.filterdata : opener.data
  let written: string[]
  if (isOn(multisel)) {
    const known = pairs.filter(({ column }) => rows.some((row) => column in row))
    for (const pair of known) target[pair.target] = rows.map((row) => row[pair.column]).join(',')
    written = known.map((pair) => pair.target)
  } else {
    const keep = headKeep(opener, isFilter, tellLimited)
    const filling = { field: currentfield, pairs, keyfield, keep, isForTyped: !!inputval }
    written = fillPicked(target, rows[0] ?? {}, filling)
  }
  opener.validateField?.(written)
  const caller = callerOf(request)
  await caller?.afterRefer?.()
  await caller?.loadFiltered?.()
}

async function fillRows(opener: Host, request: ReferRequest, rows: Row[]): Promise<void> {
  const { reffield, retfield, keyfield, reftype, fieldname = '', fromtmp, inputval } = request
  const pairs = referPairs(reffield, retfield)
  const chosen = takesSeveral(request) ? rows : rows.slice(0, 1)
  const targets = await rowsToFill(opener, request, chosen.length)
  const moment = newMoment()
  for (const [place, target] of targets.entries()) {
    const before = { ...target }
    const entry = beginEntry(target, { moment })
    const date = momentsOf(target).get(fieldname)
    entry.wrote([fieldname])
    const endEntry = callerOf(request)?.noteRow?.(target, fieldname, date)
    const { keep } = callerOf(request) ?? {}
    const filling = { field: fieldname, pairs, keyfield, keep, isForTyped: !!inputval }
    const written = fillPicked(target, chosen[place] ?? {}, filling)
    entry.wrote(written)
    endEntry?.()
    callerOf(request)?.referWritten?.(target, before, written)
    target.sys_zolvaflag = '1'
    await callerOf(request)?.afterRefer?.(reftype, target, fieldname, fromtmp)
    opener.pending.stepDone()
  }
}

/**
 * The asking row and those below it that the reference can fill without writing over what somebody has entered. What is
 * missing is added at the end of the body.
 */
async function rowsToFill(opener: Host, request: ReferRequest, count: number): Promise<Row[]> {
  const { griddata, rowindex = 0, gridname = '', reffield, retfield } = request
  if (!Array.isArray(griddata)) return griddata ? [griddata] : []
  const pairs = referPairs(reffield, retfield)
  const isFree = (row: Row) => !isLine(row) || pairs.every(({ target }) => isBlank(row[target]))
  const present = () => {
    const [asking, ...below] = griddata.slice(rowindex)
    return asking ? [asking, ...below.filter(isFree)].slice(0, count) : []
  }
  const rows = present()
  const missing = count - rows.length
  if (!missing) return rows
  const keeper = callerOf(request)?.props?.rowkeeper
  const body = await (keeper
    ? keeper.addRow?.(gridname, missing)
    : opener.addRow?.(gridname, missing, rowindex))
  if (!body) {
    toast.warning('不能增行，多选的内容没有带入')
    return rows
  }
  // The grid may have handed out a copy of its rows.
  const grown = present()
  if (grown.length === count) return grown
  // A pivot grid gets its new rows itself, not its body.
  const pivoted = opener.tbrefs[gridname]?.pivotData
  return [...rows, ...(pivoted?.length ? pivoted : body).slice(-missing)]
}

async function refreshHead(host: FormHost, fields?: string[] | null): Promise<void> {
  const { record, headitems } = host
  const { data, headbefore } = record
  const isUntouched = !isHeadChanged(headitems, data, headbefore)
  const isLeft = () => host.record !== record
  const isStart = isUntouched && !fields && host.vostate === 'add'
  await fillReferences(host, data, {
    fields,
    isStart,
    isLeft,
    savedBy: host,
    onWritten(written) {
      // What a new record brings along is no entry; what follows from an entry is.
      if (isUntouched) for (const field of written) headbefore[field] = data[field]
    },
  })
}

interface HeadFill extends Pick<Completion, 'isLeft' | 'onWritten' | 'savedBy'> {
  fields?: string[] | null | undefined
  /** The record has its defaults and nothing else: nobody has emptied a reference. */
  isStart?: boolean
}

/** Brings what a head takes from reference lists in step with the values that they are looked up by. */
export async function fillReferences(
  host: FormHost,
  head: Row,
  { fields, isStart = false, ...more }: HeadFill = {},
): Promise<void> {
  const ofModel = headReferences(host, fields).map((reference) => ({
    ...reference,
    empties: (isEmpty: boolean) => (isStart && isEmpty ? [] : reference.pairs),
  }))
  const ofControls = fields ? [] : defaultReferences(host, ownInputs(host), head)
  await complete(head, [...ofModel, ...ofControls], { keep: headKeep(host), ...more })
}

const ownInputs = (host: FormHost) =>
  host.headInputs.filter(
    ({ field = '', isfilter }) => !isOn(isfilter) && !isOn(host.headitems[field]?.brefer),
  )

/** The fields that the references of a new record are about to fill. */
export function awaitedFields(host: FormHost): string[] {
  const references = [...headReferences(host), ...defaultReferences(host, ownInputs(host), host.data)]
  return references
    .filter(({ field, column }) => column && !isBlank(host.data[field]))
    .flatMap(({ pairs }) => pairs.map(({ target }) => target))
}

/** Enters what an input begins with, and what goes with that. Filters go on with the day. */
export function enterDefault(
  host: Host,
  record: Row,
  control: ControlDescriptor,
  read: () => unknown = () => defaultOf(host, control),
): void {
  const { field = '', isfilter, options } = control
  if (isOn(isfilter) && isOfTheDay(options?.defaultValue)) followDay(host, record, field, read)
  else record[field] = read()
  checkLateDefaults(host, [control], record)
  void fillFromDefault(host, control, record)
}

/** Brings what goes with the default of a reference control, as long as this still stands there. */
async function fillFromDefault(host: Host, control: ControlDescriptor, record: Row): Promise<void> {
  const isFilter = isOn(control.isfilter)
  const keep = headKeep(host, isFilter)
  const fill = (savedBy?: Host) =>
    complete(record, defaultReferences(host, [control], record), { keep, savedBy })
  await (isFilter ? fill() : host.form.pending.during(() => fill(host.form)))
}

function defaultReferences(host: Host, controls: readonly ControlDescriptor[], record: Row): Completed[] {
  return controls
    .filter((control) => fieldOf(control).holds === 'reference' && hasDefault(control))
    .filter((control) => record[control.field ?? ''] === defaultOf(host, control))
    .map(typedReference)
    .map((reference) => ({
      ...reference,
      // Other fields may have defaults of their own.
      empties: (isEmpty) => (reference.autocheck && !isEmpty ? reference.pairs : []),
    }))
}

async function refreshRows(
  host: FormHost,
  gridName: string,
  rows: BodyRow[],
  fields?: string[] | null,
  unheard?: ReadonlyMap<BodyRow, readonly string[]>,
): Promise<void> {
  const grid = gridNamed(host, gridName)
  if (!grid) return
  const body = host.bodyitems[bodyOf(host, grid) ?? '']
  const references = (body ? bodyReferences(body.items, grid.cols, fields) : []).map((reference) => ({
    ...reference,
    empties(isEmpty: boolean, isSeveral: boolean) {
      const { autocheck, pairs, field } = reference
      if (isEmpty || !(autocheck || isSeveral)) return []
      // One of several, but which?
      return autocheck ? pairs : pairs.filter(({ target }) => target !== field)
    },
  }))
  const keyField = keyFieldOf(body?.items ?? {})
  const ask = askOnce(lookUp)
  const handle = host.tbrefs[gridName]
  const conditionFor =
    (row: Row) =>
    async ({ refertype, field }: Reference) =>
      referCondition(await handle?.beforrefer1?.(refertype, row, field)).filter
  const isMass = unheard !== undefined && unheard.size > 1
  const fill = (row: BodyRow) => {
    const isNew = isBlank(row[keyField])
    // What references bring makes no line of a row that stands ready.
    const target = isNew ? beginningRow(reactive(row)) : reactive(row)
    let before = { ...target }
    const isSaved = () => isLine(target) && holdsRow(host, grid, target)
    const news = new Set(unheard?.get(row))
    // Whoever asks for a line's references anew, as its scripts may, knows of what they bring.
    const isHeard = !unheard && isLine(target) && !isNews(row)
    /** Somebody has entered something meanwhile, and its script has seen the line without what has come since. */
    async function tellNews(): Promise<void> {
      if (isHeard || !news.size || !isSaved()) return
      const fields = [...news]
      const line = reactive(toRaw(row))
      news.clear()
      await host.pending.during(async () => {
        // Nobody is typing into pasted lines.
        if (isMass) host.massWrites++
        try {
          for (const field of fields) await handle?.cellvaluechanged?.(line, field, line[field])
        } finally {
          if (isMass) host.massWrites--
        }
      }, line)
    }
    return complete(target, references, {
      ask,
      savedBy: host,
      isSaved,
      keyOf: (value) => host.transLateValue(value),
      conditionOf: handle?.beforrefer1 && conditionFor(target),
      onWritten(written, { field }) {
        if (written.some((name) => target[name] !== before[name])) news.add(field)
        const line = reactive(toRaw(row))
        handle?.referWritten(isNew ? beginningRow(line) : line, before, written)
        before = { ...target }
      },
      onEnd: tellNews,
    })
  }
  await Promise.all(rows.map(fill))
}
