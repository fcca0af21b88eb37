import { isBlank } from '@common/blank'
import type { ControlDescriptor } from '@common/design'

/** What palette, data model panel and the lists of a canvas agree on, but for those that name another group. */
export const dragGroup = 'description'

/** What becomes of a control that arrives in a list of the canvas. */
export interface DropRule {
  /** The list takes controls only from lists, and from parts of the palette, that name the same group. */
  group?: string
  /** The types that can be pasted here; any, when it names none. */
  holds?: readonly string[]
  /** What the list says while it is empty. */
  hint?: string
  /** Turned away, with what the user is told. */
  refuses?: { type: string; warning: string }
  /** The one type that belongs here. Others stay, and the user is told. */
  wants?: { type: string; warning: string }
  /** Controls from elsewhere in the design get a new key too, as fresh ones always do. */
  rekeysMoved?: boolean
  /** So do controls of these types, even where others keep theirs. */
  rekeys?: RegExp
  /** These get their key first and are no longer fresh then: they keep the name and the spacing that they came with. */
  keyedFirst?: RegExp
  /** What else a control needs in this list. */
  complete?(control: ControlDescriptor, newKey: () => string): void
  /** These get a key for each entry of their `cols`. */
  keysEntriesOf: readonly string[]
  /** Layouts are keyed as columns are, and get no name. */
  layoutsAreColumns?: boolean
  /** When a new name is given: "missing" leaves one that is there. */
  naming: { fresh: Naming; moved: Naming }
  /** These get one that is missing in any case. */
  names?: RegExp
  /** What new names begin with in place of the type. */
  nameStart?: string
  /** Fresh controls lose the margin and padding of the palette. */
  clearsSpacing?: boolean
  /** What is selected afterwards; without it the control is. */
  selects?(control: ControlDescriptor, isFresh: boolean): Selected
}

/** "holder": what owns the list. "same": whatever was selected before. */
type Selected = 'control' | 'holder' | 'same'

type Naming = 'always' | 'missing' | 'never'

/** The rules of one designer: for its page, and by the type of the control that receives. */
export type DropRules = Readonly<Record<'page', DropRule> & Partial<Record<string, DropRule>>>

export interface DropTools {
  newKey(): string
  now(): number
}

export interface DropOutcome {
  isRefused: boolean
  selects: Selected
  warning?: string
}

/** Gives a dropped control what it needs in its new list, in place. One that is turned away stays as it is. */
export function receive(control: ControlDescriptor, rule: DropRule, tools: DropTools): DropOutcome {
  const { type = '' } = control
  if (rule.refuses?.type === type) {
    return { isRefused: true, selects: 'same', warning: rule.refuses.warning }
  }
  const isUnkeyed = !control.key
  const isFresh = isUnkeyed && !rule.keyedFirst?.test(type)
  const isColumn = rule.layoutsAreColumns && type === 'layout'
  if (isColumn) control.key = `col_${tools.now()}`
  else if (isUnkeyed || rule.rekeysMoved || rule.rekeys?.test(type)) control.key = tools.newKey()

  if (isFresh && rule.clearsSpacing) Object.assign(control, { margin: '', padding: '' })
  const usual = rule.names?.test(type) ? 'missing' : rule.naming[isFresh ? 'fresh' : 'moved']
  const naming = isColumn ? 'never' : usual
  if (naming === 'always' || (naming === 'missing' && isBlank(control.name))) {
    control.name = `${rule.nameStart ?? type}_${tools.now()}`
  }
  if (rule.keysEntriesOf.includes(type)) for (const entry of control.cols ?? []) entry.key = tools.newKey()
  rule.complete?.(control, tools.newKey)

  return {
    isRefused: false,
    selects: rule.selects?.(control, isFresh) ?? 'control',
    ...(rule.wants && rule.wants.type !== type ? { warning: rule.wants.warning } : {}),
  }
}

const inColumn: DropRule = {
  refuses: { type: 'container', warning: '此处不允许拖放页面容器' },
  keysEntriesOf: ['table'],
  naming: { fresh: 'always', moved: 'missing' },
  clearsSpacing: true,
}

const inBlock: DropRule = {
  rekeys: /^table$/,
  keysEntriesOf: ['table'],
  layoutsAreColumns: true,
  naming: { fresh: 'missing', moved: 'never' },
}

const withColumns = ['layout', 'card', 'tabpanel', 'collapse']

/** The rules of business forms. */
export const formDropRules: DropRules = {
  page: {
    rekeysMoved: true,
    keysEntriesOf: withColumns,
    naming: { fresh: 'always', moved: 'always' },
    selects: ({ type = '', options }) =>
      options || [...withColumns, 'container'].includes(type) ? 'control' : 'same',
  },
  container: {
    rekeysMoved: true,
    keysEntriesOf: ['table'],
    naming: { fresh: 'missing', moved: 'missing' },
  },
  layout: inColumn,
  tabpanel: inColumn,
  collapse: inColumn,
  btngroup: {
    wants: { type: 'button', warning: '此处只允许拖放按钮控件' },
    keysEntriesOf: [],
    naming: { fresh: 'missing', moved: 'never' },
    nameStart: 'btn',
    selects({ type }, isFresh) {
      if (!isFresh) return 'same'
      return type === 'btngroup' ? 'holder' : 'control'
    },
  },
  card: inBlock,
  view: inBlock,
  affix: inBlock,
}
