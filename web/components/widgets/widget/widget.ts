import { computed, markRaw, type ComputedRef, type InjectionKey } from 'vue'
import { isOn, type ControlDescriptor } from '@common/design'
import { shownFigure } from '@common/rounding'
import type { EventScript } from '@/lib/scripts/events'
import { linesIn } from '@/lib/lines'
import { textOf } from '@/lib/format/text'
import { alertBox } from '@/lib/messages'
import { scriptScope, type Library } from '@/lib/scripts/library'
import type { Host, Row } from '@/components/host'
import { isPlaceholder } from '@/lib/data-facts'
import { dataSetNear, rowsIn } from '@/components/host/data-set-at'
import { rowWords, type RowWords } from '@/components/host/row-words'
import { scriptsOn } from '@/components/host/scripts'
import type { StartSteps, WidgetEntry } from './entry'
import { settingAt } from './setting-at'

/** What whoever places a widget hands to it. */
export interface WidgetProps {
  config: ControlDescriptor
  /** True on the canvas of a designer, where the widget shows examples and runs nothing. */
  bdev?: boolean | undefined
  /** The rows of data sets by their code: the part's inside a part, else the host's. */
  remotedata?: Row | undefined
  /** The row of the data-bound card around it, or the host's record. */
  formdata?: Row | undefined
  /** The box of a big screen around it. */
  container?: ControlDescriptor | undefined
}

/**
 * What the scripts of a widget run as and what its view draws: a plain reactive object with the script library behind
 * it. Views add members that scripts know; the scripts of the design are members too, and may replace any.
 */
export interface Widget extends WidgetState, Omit<Library, 'getLoginInfo'> {
  /** Members added by views and scripts. */
  [member: string]: unknown
}

interface WidgetState {
  readonly config: ControlDescriptor
  readonly bdev: boolean
  readonly remotedata: Row
  readonly formdata: Row | undefined
  readonly container: ControlDescriptor | undefined
  readonly form: Host | null
  readonly parent: Host | null
  readonly part: Host | null
  /** What its data set holds: mostly a list, without lines that nobody has entered yet, and never to be written. */
  readonly rows: unknown
}

/** Where a widget stands. */
export interface Surroundings {
  form: Host | null
  part: Host | null
}

export function createWidget(
  entry: WidgetEntry,
  given: Readonly<WidgetProps>,
  { form, part }: Surroundings,
): Widget {
  const rows = computed(() => {
    const { code, recordFirst } = entry.rows ?? {}
    const { config, formdata } = given
    const data = dataSetNear({ formdata, form, part }, settingAt(config, code), recordFirst ?? false)
    return Array.isArray(data) ? linesIn(data) : data
  })
  const state = {
    config: computed(() => given.config),
    bdev: computed(() => Boolean(given.bdev)),
    remotedata: computed(() => given.remotedata ?? form?.remotedata ?? {}),
    formdata: computed(() => given.formdata),
    container: computed(() => given.container),
    form,
    parent: form,
    part,
    rows,
  }
  const widget = scriptScope(state) as Widget
  codes.set(widget, () => settingAt(given.config, entry.rows?.code))
  keepCalls(widget, entry.calls)
  return widget
}

/** The rows that a widget draws. */
export const widgetRows = ({ rows }: Widget): Row[] => rowsIn(rows)

/**
 * How people read the values of the rows that a widget draws, or of a second data set. Whatever a widget writes goes
 * through here; its scripts get the rows themselves.
 */
export function widgetWords(widget: Widget, code: unknown = codes.get(widget)?.()): RowWords {
  const words = rowWords([widget.part, widget.form], code)
  return (field, value) => shownFigure(words(field, value))
}

/** The names of the data sets that widgets draw. */
const codes = new WeakMap<Widget, () => unknown>()

/** The rows of a second data set. */
export const rowsAt = ({ formdata, form, part }: Widget, code: unknown): Row[] =>
  rowsIn(dataSetNear({ formdata, form, part }, code, false))

/** For what a widget shows without rows: whether they may still be on their way. */
export const awaitsRowsKey: InjectionKey<ComputedRef<boolean>> = Symbol('awaitsRows')
/** Loads them again, where their last load has failed. */
export const reloadKey: InjectionKey<ComputedRef<(() => void) | undefined>> = Symbol('reload')

export function awaitsRows({ rows }: WidgetEntry, widget: Widget): boolean {
  const { config, bdev } = widget
  // What a container hands down is there with its row.
  const isOwn = !isOn(config.containerbind)
  return !bdev && isOwn && isPlaceholder(widget.rows) && Boolean(settingAt(config, rows?.code))
}

/** The fields that a widget is to draw and its rows don't have, as when a query has changed. */
export function missingFields({ rows }: WidgetEntry, widget: Widget): { names: string[]; isAll: boolean } {
  const found = widget.bdev ? [] : widgetRows(widget)
  const fields = found.length ? (rows?.values?.(widget.config) ?? []).map(textOf).filter(Boolean) : []
  const names = fields.filter((field) => !found.some((row) => field in Object(row)))
  return { names, isAll: names.length > 0 && names.length === fields.length }
}

type Call = [name: string, ...given: unknown[]]

/** Calls that came before the view. */
const kept = new WeakMap<object, Call[]>()

function keepCalls(widget: Widget, names: readonly string[] = []): void {
  const calls: Call[] = markRaw([])
  kept.set(widget, calls)
  for (const name of names) widget[name] = (...given: unknown[]) => void calls.push([name, ...given])
}

/** For views: gives the widget the members that scripts call, and makes the calls that came before. */
export function addMembers(widget: Widget, members: object): void {
  Object.assign(widget, members)
  for (const [name, ...given] of kept.get(widget)?.splice(0) ?? []) callMember(widget, name, ...given)
}

/** Members are called by their name, because scripts may replace them. Without such a member nothing happens. */
export function callMember(widget: Widget, name: string, ...given: unknown[]): unknown {
  const member = widget[name]
  return typeof member === 'function' ? (Reflect.apply(member, widget, given) as unknown) : undefined
}

/** What the console says of a script that has no words of its own. */
const defaultFault = (owner: string) => `自定义代码错误,控件名称[${owner}]错误原因:`

/** Readies a widget that stands in the page. What it gives takes the widget out of the registry again. */
export function startWidget(widget: Widget, entry: WidgetEntry): () => void {
  const { config, form, container } = widget
  const { name = '', key } = config
  const registry = entry.register && form ? (form[entry.register] as Record<string, unknown>) : undefined
  const steps: StartSteps = {
    compile() {
      // Pages give most of their controls no name.
      const owner = name || entry.type
      const events = (entry.events ?? []).map<EventScript>((event) => ({
        logs: defaultFault(owner),
        ...event,
      }))
      Object.assign(widget, scriptsOn(form, events, config, { owner, host: widget }))
    },
    register() {
      if (registry) registry[name] = widget
    },
    mark() {
      if (container) container.flag = key
    },
  }
  const lack = entry.unset?.(config)
  if (entry.start) entry.start(widget, steps)
  else if (lack) (entry.tellUnset ?? alertBox)(lack)
  else for (const step of [steps.compile, steps.register, steps.mark]) step()
  return () => {
    // Another widget of that name may have come.
    if (registry?.[name] === widget) delete registry[name]
  }
}
