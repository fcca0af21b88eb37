import { isBlank } from '@common/blank'
import type { ControlDescriptor } from '@common/design'

/** What palette, data model panel and the lists of a canvas agree on, but for those that name another group. */
export const dragGroup = 'description'

/** What becomes of a control that arrives in a list of the canvas. */
export interface DropRule {
  /** The list takes controls only from lists, and from parts of the palette, that name the same group. */
  group?: string
  /** The types that can stand here; any, when it names none. */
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
  /** Layouts are keyed as columns are. */
  layoutsAreColumns?: boolean
  /** Fresh controls lose the name that they came with. Scripts know the others by theirs. Whatever has none is given one. */
  renamesFresh?: boolean
  /** What new names begin with in place of the type. */
  nameStart?: string
  /** Fresh controls lose the margin and padding of the palette. */
  clearsSpacing?: boolean
}

/** The rules of one designer: for its page, and by the type of the control that receives. */
export type DropRules = Readonly<Record<'page', DropRule> & Partial<Record<string, DropRule>>>

export interface DropTools {
  newKey(): string
  now(): number
}

export interface DropOutcome {
  isRefused: boolean
  warning?: string
}

/** Why a control does not belong into a list. With the mouse, one that is not "refused" can be put there all the same. */
export function warningAbout({ type }: ControlDescriptor, { refuses, wants }: DropRule): string | undefined {
  if (refuses?.type === type) return refuses?.warning
  return wants?.type === type ? undefined : wants?.warning
}

/** Gives a dropped control what it needs in its new list, in place. One that is turned away stays as it is. */
export function receive(control: ControlDescriptor, rule: DropRule, tools: DropTools): DropOutcome {
  const { type = '' } = control
  const warning = warningAbout(control, rule)
  const outcome = { isRefused: rule.refuses?.type === type, ...(warning && { warning }) }
  if (outcome.isRefused) return outcome

  const isUnkeyed = !control.key
  const isFresh = isUnkeyed && !rule.keyedFirst?.test(type)
  if (rule.layoutsAreColumns && type === 'layout') control.key = `col_${tools.now()}`
  else if (isUnkeyed || rule.rekeysMoved || rule.rekeys?.test(type)) control.key = tools.newKey()

  if (isFresh && rule.clearsSpacing) Object.assign(control, { margin: '', padding: '' })
  if ((rule.renamesFresh && isFresh) || isBlank(control.name))
    control.name = `${rule.nameStart ?? type}_${tools.now()}`
  if (rule.keysEntriesOf.includes(type)) for (const entry of control.cols ?? []) entry.key = tools.newKey()
  rule.complete?.(control, tools.newKey)
  return outcome
}

const inColumn: DropRule = {
  refuses: { type: 'container', warning: '此处不允许拖放页面容器' },
  keysEntriesOf: ['table'],
  renamesFresh: true,
  clearsSpacing: true,
}

const inBlock: DropRule = {
  rekeys: /^table$/,
  keysEntriesOf: ['table'],
  layoutsAreColumns: true,
}

/** The rules of business forms. */
export const formDropRules: DropRules = {
  page: {
    rekeysMoved: true,
    keysEntriesOf: ['layout', 'card', 'tabpanel', 'collapse'],
    renamesFresh: true,
  },
  container: { rekeysMoved: true, keysEntriesOf: ['table'] },
  layout: inColumn,
  tabpanel: inColumn,
  collapse: inColumn,
  btngroup: {
    wants: { type: 'button', warning: '此处只允许拖放按钮控件' },
    keysEntriesOf: [],
    nameStart: 'btn',
  },
  card: inBlock,
  view: inBlock,
  affix: inBlock,
}
