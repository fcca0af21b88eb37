import { isOn } from '@common/design'
import type { Tone } from '@/lib/messages'
import type { DrawerEntry } from '@/components/dialogs/drawers'
import type { Host, OpeningParameters, Row } from '../host'
import { conditionChanged, type ReferCondition } from './before'
import type { Keep } from './fill'

/** The component that opened a reference form and is told what was written. */
export interface ReferCaller {
  /** False when the user may not change the field any more. */
  readonly isOpen?: boolean
  canWriteCell?(row: Row, field: string): boolean
  /** What the fields of a row keep of the values that they get. */
  readonly keep?: Keep
  /** A row will be filled, which can be taken back. Gives what ends that. `date` is the moment of what the field held. */
  noteRow?(row: Row, field: string, date: number | undefined): () => void
  /** Takes back what was entered into a cell last. */
  undoEntry?(cell: { row: Row; field: string }, asked: number): Promise<void>
  /** A row was filled; `before` is a copy of it as it was. */
  referWritten?(row: Row, before: Row, written: readonly string[]): void
  afterRefer?(reftype?: string, row?: Row, field?: string, fromtmp?: string): unknown
  /** Of rows that are no part of the opener's record. */
  readonly props?: { rowkeeper?: Pick<Host, 'addRow'> }
  /** In a filter: loads its lists. */
  loadFiltered?(): Promise<void>
}

/** What a reference form is opened with. */
export interface ReferRequest extends OpeningParameters {
  /** True for a field of the head, false for a row. */
  bhead: boolean
  refervue?: ReferCaller
  /** The same; openers know it by either name. */
  referctl?: ReferCaller
  /** The columns and the fields that take them. */
  reffield: string | string[]
  retfield: string | string[]
  /** The column that typed values are looked up in. */
  keyfield?: string | undefined
  /** "1": several rows may be chosen. */
  multisel?: string
  /** By reference type in lower case. */
  filter?: Record<string, { lock: string }>
  /** The column that a typed text is searched in. */
  filterfield?: string
  /** The parameters of the script that ran before. With `optype` "custom" its `obj` takes the chosen row. */
  userpara?: Row

  // Of the head.
  /** The descriptor of the asking control. */
  refconfig?: Row
  currentfield?: string

  // Of a row.
  /** The rows of the grid; the row itself when `rowindex` is negative. */
  griddata?: Row[] | Row
  rowindex?: number
  rowid?: string
  gridname?: string
  reftype?: string
  fieldname?: string
  /** "0": a cell or card asked, "1": the editor of a whole row. */
  fromtmp?: string
}

/** Where a reference form opens. */
export interface ReferWindow {
  refertype?: string
  referformid?: string
  /** "dialog", or the side of a drawer. */
  opentype?: string
  drawersize?: string
  dialogwidth?: string
  dialogheight?: string
}

/** A reference as controls and columns have it in their settings. */
export interface ReferSettings extends ReferWindow {
  /** The columns of the reference rows and the fields that take them. */
  referfield?: string
  retfield?: string
  /** The column that a typed value is looked up in. */
  keyfield?: string
  /** Off: the button runs the script of its own. */
  autorefer?: unknown
  /** A value that the list doesn't know is not kept. */
  autocheck?: unknown
  /** A drop-down that is searched while the user types. */
  droprefer?: unknown
  /** How a row looks in that drop-down. */
  droptemplate?: unknown
  forcerefresh?: unknown
  multisel?: unknown
}

const neededSettings = [
  ['keyfield', '参照检查字段', 'warning'],
  ['referformid', '参照窗体', 'failure'],
  ['referfield', '参照窗口字段', 'failure'],
  ['retfield', '参照回写字段', 'failure'],
] as const

/** The form that lists the rows to choose from: each type has its own, unless the design names another. */
export const listFormOf = ({ referformid, refertype }: ReferSettings): string =>
  referformid || (refertype ? `form_refer_${refertype}` : '')

/** What typed values can't be looked up without: the first setting that the design has left empty. */
export function settingGap(settings: ReferSettings): { name: string; tone: Tone } | undefined {
  const given = { ...settings, referformid: listFormOf(settings) }
  const gap = neededSettings.find(([setting]) => !given[setting])
  return gap && { name: gap[1], tone: gap[2] }
}

interface Opening {
  id: string
  title: string
  condition: ReferCondition
  /** Where the last condition is kept, and under which names. */
  kept: [cache: Row, filterName: string, paraName: string]
  /** What the user typed and the list didn't know. */
  typed?: string | undefined
  /** What only its kind of caller asks for. */
  request: Partial<ReferRequest> & Pick<ReferRequest, 'bhead'>
}

/** Opens the form that lists the reference rows; asked for the same again, it is as the user left it. */
export function openRefer(
  host: Pick<Host, 'showDialog' | 'openDrawer' | 'referClosed'>,
  settings: ReferSettings,
  { id, title, condition, kept, typed, request }: Opening,
): void {
  const { refertype = '', opentype, drawersize, dialogwidth, dialogheight } = settings
  const isOther = conditionChanged(...kept, condition)
  const formpara: ReferRequest = {
    ...request,
    reffield: settings.referfield ?? '',
    retfield: settings.retfield ?? '',
    keyfield: settings.keyfield,
    filter: { [refertype.toLowerCase()]: { lock: condition.filter } },
    userpara: condition.para,
    ...(typed && { inputval: typed }),
  }
  const name = listFormOf(settings)
  const shown = {
    id,
    title,
    name,
    reload: isOther || Boolean(typed) || isOn(settings.forcerefresh),
    formpara,
    closed: () => void (typed && host.referClosed?.(formpara)),
  }
  if (opentype && opentype !== 'dialog') {
    const direction = opentype as DrawerEntry['direction']
    const size = drawersize || '50%'
    host.openDrawer({
      ...shown,
      direction,
      size,
      modal: true,
      showclose: true,
      showheader: true,
      autoclose: true,
    })
  } else {
    host.showDialog({ ...shown, fullscreen: false, width: dialogwidth, height: dialogheight })
  }
}
