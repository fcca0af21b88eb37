import { isBlank } from './blank'
import { isOn, recordsIn, rowControls, type ControlDescriptor, type GridColumn } from './design'
import { formulaTriggers, namesIn } from './formula-fields'
import { readScript, type ScriptReading } from './script-assignments'
import type { PublicFunction } from './wire/frame'

/**
 * Fields that a form writes by itself when others change. A field goes by its path in the record: "itotal" in the head,
 * "order_lines.iamount" in a row. "*" and "order_lines.*" stand for all that are there, "order_lines." for the rows
 * themselves, which come and go. What begins with "*." counts in every body.
 */
export interface FieldLink {
  from: ReadonlySet<string>
  to: readonly string[]
  /** It may happen with any change, and with none. */
  anytime?: boolean
}

export const fieldPath = (body: string, field: string): string => (body ? `${body}.${field}` : field)

type LinksByTrigger = ReadonlyMap<string, readonly FieldLink[]>
const triggered = new WeakMap<readonly FieldLink[], LinksByTrigger>()

/** Forms have many links, and each of their fields is asked about. */
function byTrigger(links: readonly FieldLink[]): LinksByTrigger {
  const known = triggered.get(links)
  if (known) return known
  const found = new Map<string, FieldLink[]>()
  for (const link of links) {
    for (const trigger of link.from) {
      const others = found.get(trigger)
      if (others) others.push(link)
      else found.set(trigger, [link])
    }
  }
  triggered.set(links, found)
  return found
}

/** All that changes with these fields, in however many steps. */
export function followingFields(links: readonly FieldLink[], changed: readonly string[]): Set<string> {
  const linksAt = byTrigger(links)
  const followed = new Set<FieldLink>()
  const reached = new Set(changed)
  // What is found on the way is visited too.
  for (const path of reached) {
    const [body, field] = path.includes('.') ? path.split('.', 2) : []
    const triggers = body === undefined ? [path, '*'] : [path, `${body}.*`, `*.${field}`, '*.*']
    for (const link of triggers.flatMap((trigger) => linksAt.get(trigger) ?? [])) {
      if (followed.has(link)) continue
      followed.add(link)
      for (const target of link.to) reached.add(target)
    }
  }
  for (const path of changed) reached.delete(path)
  return reached
}

/** What may differ though nobody has changed a field that it follows from. */
export const writtenAnytime = (links: readonly FieldLink[]): Set<string> =>
  new Set(links.flatMap(({ to, anytime }) => (anytime ? to : [])))

/** More than any record has. */
const mostBodies = 50

/** The changes that a script follows. */
type Triggers = (script: ScriptReading) => readonly string[]

/**
 * Reads from the controls of a form, grids and columns among them, and from its settings what it writes when. Stored
 * designs may hold anything.
 */
export function fieldLinks(
  controls: readonly ControlDescriptor[],
  settings?: unknown,
  publicFunctions: readonly PublicFunction[] = [],
): FieldLink[] {
  const { headChange, watchs, ...formScripts } = recordOf(settings)
  const grids = controls.filter(({ type }) => type === 'table')
  const columns = new Set(grids.flatMap(({ cols }) => recordsIn<ControlDescriptor>(cols)))
  const rowInputs = rowControls(controls)
  const bodies = [...new Set([...grids.map(sourceOf), ...rowInputs.values()])].slice(0, mostBodies)
  const inRows = (field: string) => bodies.map((body) => fieldPath(body, field))

  const functions = new Map(publicFunctions.map(({ cfunname, cbody }) => [cfunname, cbody ?? '']))
  for (const script of Object.values(formScripts)) {
    // this.recalc = () => { … }
    for (const { field } of readScript(script).assignments) functions.set(field, String(script))
  }

  const named: Triggers = ({ names }) => [...names].flatMap((name) => [name, fieldPath('*', name)])
  /** A script that asks which field has changed is about those that it names. */
  const anyOf =
    (all: string): Triggers =>
    (script) =>
      script.names.has('field') || script.names.has('colname') ? named(script) : [all]

  function written(script: unknown, triggers: Triggers, anytime = true): FieldLink {
    const reading = readScript(script, functions)
    const to = reading.assignments.flatMap(({ owner = '', field }) => [
      ...(owner === 'row' ? [] : [field]),
      ...(/^(form)?data$/.test(owner) ? [] : inRows(field)),
    ])
    return { from: new Set(to.length ? triggers(reading) : []), to, anytime }
  }

  /** Runs when what it looks at in the record changes: "data.itotal", "data.order_lines.length", or all of "data". */
  function ofWatch({ field, deep, code }: Record<string, unknown>): FieldLink {
    const watched = namesIn(field).flatMap((path) => {
      const [, name] = /^data\.(\w+)/.exec(path) ?? []
      if (name) return [name, fieldPath(name, isOn(deep) ? '*' : '')]
      return path === 'data' ? ['*', '*.*'] : []
    })
    return written(code, () => watched)
  }

  /** Of an input, a button or a card. */
  function ofControl(control: ControlDescriptor): FieldLink[] {
    const { type, field, isfilter, options, name, btnfun, cardValueChanged, ...scripts } = control
    if (isOn(isfilter)) return []
    const path = (other: string) => fieldPath(rowInputs.get(control) ?? '', other)
    const own = field ? [path(field)] : undefined
    // Nobody edits or saves without these.
    const isAnytime = [name, btnfun].some((button) => /^(button_)?(edit|save)$/.test(String(button)))
    return [
      { from: new Set(own), to: type === 'refer' ? namesIn(options?.retfield).map(path) : [] },
      ...Object.values(scripts).map((script) => written(script, own ? () => own : named, isAnytime)),
      written(cardValueChanged, anyOf(fieldPath(sourceOf(control), '*'))),
    ]
  }

  function ofGrid(grid: ControlDescriptor): FieldLink[] {
    const path = (field: unknown) => fieldPath(sourceOf(grid), String(field))
    const scripts = (events: string[], triggers: Triggers, anytime?: boolean) =>
      events.map((event) => written(grid[event], triggers, anytime))
    const columns = recordsIn<GridColumn>(grid.cols)
    const references = columns.filter(({ edittype }) => edittype === 'refer')
    return [
      ...columns.flatMap((column) => {
        const { field, formula, targetfield } = column
        if (!field || isBlank(formula)) return []
        return isBlank(targetfield) || targetfield === field
          ? { from: new Set([...formulaTriggers(column)].map(path)), to: [path(field)] }
          : { from: new Set([path(field)]), to: [path(targetfield)] }
      }),
      ...references.flatMap(({ field, options }) => {
        const { retfield } = recordOf(options?.options)
        return [
          { from: new Set([path(field)]), to: namesIn(retfield).map(path) },
          written(options?.clickevent, () => [path(field)], false),
        ]
      }),
      ...scripts(['afterrefer'], () => references.map(({ field }) => path(field))),
      ...scripts(['valuechanged', 'batcheditevent', 'batcheditevent1'], anyOf(path('*'))),
      ...scripts(['beforeaddrow', 'afteraddrow', 'beforedelrow', 'afterdelrow'], () => [path('')]),
      ...scripts(['custombtnclick', 'tbbtnclick'], named, false),
    ]
  }

  return [
    written(headChange, anyOf('*')),
    ...Object.values(formScripts).map((script) => written(script, () => [])),
    ...recordsIn<Record<string, unknown>>(watchs).map(ofWatch),
    ...controls
      .filter((control) => !columns.has(control))
      .flatMap((control) => (control.type === 'table' ? ofGrid(control) : ofControl(control))),
  ].filter(({ to }) => to.length)
}

const sourceOf = ({ datasource }: ControlDescriptor): string => String(datasource ?? '').toLowerCase()

const recordOf = (value: unknown): Record<string, unknown> =>
  typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {}
