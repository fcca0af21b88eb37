import { isBlank } from '@common/blank'
import type { ControlDescriptor } from '@common/design'

/** What becomes of a control that arrives in a list of the canvas. */
export interface DropRule {
  /** Turned away, with what the user is told. */
  refuses?: { type: string; warning: string }
  /** The one type that belongs here. Others stay, and the user is told. */
  wants?: { type: string; warning: string }
  /** Controls from elsewhere in the design get a new key too, as fresh ones always do. */
  rekeysMoved?: boolean
  /** So do controls of these types, even where others keep theirs. */
  rekeys?: readonly string[]
  /** These get a key for each entry of their `cols`. */
  keysEntriesOf: readonly string[]
  /** Layouts are keyed as columns are, and get no name. */
  layoutsAreColumns?: boolean
  /** When a new name is given: "missing" leaves one that is there. */
  naming: { fresh: Naming; moved: Naming }
  /** What new names begin with in place of the type. */
  nameStart?: string
  /** Fresh controls lose the margin and padding of the palette. */
  clearsSpacing?: boolean
  /** Whether the control is selected afterwards; each is when nothing is said. */
  selects?(control: ControlDescriptor, isFresh: boolean): boolean
}

type Naming = 'always' | 'missing' | 'never'

/** The rules of one designer: for its page, and by the type of the control that receives. */
export type DropRules = Readonly<Record<'page', DropRule> & Partial<Record<string, DropRule>>>

export interface DropTools {
  newKey(): string
  now(): number
}

export interface DropOutcome {
  isRefused: boolean
  isSelected: boolean
  warning?: string
}

/** Gives a dropped control what it needs in its new list, in place. One that is turned away stays as it is. */
export function receive(control: ControlDescriptor, rule: DropRule, tools: DropTools): DropOutcome {
  const { type = '' } = control
  if (rule.refuses?.type === type) {
    return { isRefused: true, isSelected: false, warning: rule.refuses.warning }
  }
  const isFresh = !control.key
  const isColumn = rule.layoutsAreColumns && type === 'layout'
  if (isColumn) control.key = `col_${tools.now()}`
  else if (isFresh || rule.rekeysMoved || rule.rekeys?.includes(type)) control.key = tools.newKey()

  if (isFresh && rule.clearsSpacing) Object.assign(control, { margin: '', padding: '' })
  const naming = isColumn ? 'never' : rule.naming[isFresh ? 'fresh' : 'moved']
  if (naming === 'always' || (naming === 'missing' && isBlank(control.name))) {
    control.name = `${rule.nameStart ?? type}_${tools.now()}`
  }
  if (rule.keysEntriesOf.includes(type)) for (const entry of control.cols ?? []) entry.key = tools.newKey()

  return {
    isRefused: false,
    isSelected: rule.selects?.(control, isFresh) ?? true,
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
  rekeys: ['table'],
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
    selects: ({ type = '', options }) => Boolean(options) || [...withColumns, 'container'].includes(type),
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
    selects: ({ type }, isFresh) => isFresh && type !== 'btngroup',
  },
  card: inBlock,
  view: inBlock,
  affix: inBlock,
}
