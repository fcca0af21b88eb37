/*
 * Turns the formulas, references, watches and scripts of a form into links, each saying which
 * fields set it off, which it may write and whether it may run without a change. Functions are
 * gathered first, from the public ones and the form's own scripts, because readScript needs them
 * to follow calls. Each kind of control then yields its links through written, which turns what a
 * script writes into paths of the head and of rows. Links that write nothing are dropped at the
 * end.
 */
import { isBlank } from '../../common/blank'
import { isOn, recordsIn, rowControls, type ControlDescriptor, type GridColumn } from '../../common/design'
import { fieldOf } from '../../common/fields/field'
import { fieldPath, type FieldLink } from '../../common/following-fields'
import { formulaTriggers, namesIn } from '../../common/formula-fields'
import type { PublicFunction } from '../../common/wire/frame'
import { withoutAsked } from './asked-fields'
import { readScript, Script } from './script-writes'

/** More than any record has. */
const mostBodies = 50

/** Nothing for what no browser would run, and for texts that do nothing: designs have many. */
function scriptsIn(text: unknown): Script[] {
  // The pattern comes first to spare the parsing: "row.a" is dropped at once, while "row.a++" goes
  // on to Script, which throws on what does not parse.
  try {
    return typeof text === 'string' && /[=(]|\+\+|--|delete/.test(text) ? [new Script(text)] : []
  } catch {
    return []
  }
}

/** The changes that a script follows: it comes first, then what it calls. */
type Triggers = (texts: readonly string[]) => readonly string[]

/**
 * Reads from the controls of a form, grids and columns among them, and from its settings what it writes when. Stored
 * designs may hold anything.
 */
export function fieldLinks(
  controls: readonly ControlDescriptor[],
  settings?: unknown,
  publicFunctions: readonly PublicFunction[] = [],
): FieldLink[] {
  // These two have triggers of their own. Whatever else the settings hold is tried as a script
  // without any.
  const { headChange, watchs, ...formScripts } = recordOf(settings)
  const grids = controls.filter(({ type }) => type === 'table')
  // Kept by identity, so that the last step can leave columns out of the inputs: ofGrid reads
  // them.
  const columns = new Set(grids.flatMap(({ cols }) => recordsIn<ControlDescriptor>(cols)))
  const rowInputs = rowControls(controls)
  const bodies = [...new Set([...grids.map(sourceOf), ...rowInputs.values()])].slice(0, mostBodies)
  const inRows = (field: string) => bodies.map((body) => fieldPath(body, field))

  const functions = new Map<string, Script[]>()
  const keep = (name: string, script: Script) => functions.set(name, [...(functions.get(name) ?? []), script])
  for (const { cfunname, cpara, cbody } of publicFunctions) {
    // The line breaks keep a line comment at the end of the body from swallowing the closing
    // brace.
    const text = `function ${cfunname}(${cpara ?? ''}) {\n${cbody ?? ''}\n}`
    for (const script of scriptsIn(text)) keep(cfunname, script)
  }
  const scripts = Object.values(formScripts).flatMap(scriptsIn)
  // One name may have several scripts, and all are kept. This must be done before the first call
  // of written.
  for (const script of scripts) for (const name of script.functions) keep(name, script)

  const named: Triggers = (texts) =>
    [...new Set(texts.join(' ').match(/[\w$]+/g))].flatMap((name) => [name, fieldPath('*', name)])
  function written(text: unknown, triggers: Triggers, anytime = true): FieldLink {
    const [script] = text instanceof Script ? [text] : scriptsIn(text)
    const { writes = [], texts = [] } = script ? readScript(script, functions) : {}
    // A write to "row" counts for rows only, one to "data" or "formdata" for the head only. With
    // any other owner it counts for both: line.price beside a grid of lines gives price and
    // lines.price.
    const to = writes.flatMap(({ owner = '', field }) => [
      ...(owner === 'row' ? [] : [field]),
      ...(/^(form)?data$/.test(owner) ? [] : inRows(field)),
    ])
    return { from: new Set(to.length ? triggers(texts) : []), to, anytime }
  }

  // Looks at the script's own text, not at what it calls, and takes only names in quotes, since a
  // script that asks for a field compares it with such a name.
  const quoted: Triggers = ([text = '']) => named(text.match(/(['"])[\w$]+\1/g) ?? [])

  /** Runs with any change, and may ask which field has changed. */
  function ofChange(text: unknown, all: string): FieldLink[] {
    // What is left without the asked parts follows any change. If that differs from the text, the
    // whole script is also linked to the names it quotes: with "if (field === 'rate') data.a = 1;
    // data.c = 1", a follows from rate, and c from every field.
    const always = scriptsIn(text).map(withoutAsked)
    const isAsking = always.some((rest) => rest !== text)
    return [...(isAsking ? [written(text, quoted)] : []), ...always.map((rest) => written(rest, () => [all]))]
  }

  /** Runs when what it looks at in the record changes: "data.itotal", "data.order_lines.length", or all of "data". */
  function ofWatch({ field, deep, code }: Record<string, unknown>): FieldLink {
    // With deep, "vostate,data.lines" gives lines and lines.*, and nothing for vostate. Without
    // deep the field is empty, the path that adding or deleting rows uses too.
    const watched = namesIn(field).flatMap((path) => {
      const [, name] = /^data\.(\w+)/.exec(path) ?? []
      if (name) return [name, fieldPath(name, isOn(deep) ? '*' : '')]
      return path === 'data' ? ['*', '*.*'] : []
    })
    return written(code, () => watched)
  }

  /** Of an input, a button or a card. */
  function ofControl(control: ControlDescriptor): FieldLink[] {
    const { field, isfilter, name, btnfun, cardValueChanged, ...scripts } = control
    if (isOn(isfilter)) return []
    const path = (other: string) => fieldPath(rowInputs.get(control) ?? '', other)
    // A button has no field, so the words in its script serve as triggers instead.
    const own = field ? [path(field)] : undefined
    // Nobody edits or saves without these.
    const isAnytime = [name, btnfun].some((button) => /^(button_)?(edit|save)$/.test(String(button)))
    return [
      { from: new Set(own), to: fieldOf(control).filledFields.map(path) },
      ...Object.values(scripts).map((script) => written(script, own ? () => own : named, isAnytime)),
      ...ofChange(cardValueChanged, fieldPath(sourceOf(control), '*')),
    ]
  }

  function ofGrid(grid: ControlDescriptor): FieldLink[] {
    const path = (field: unknown) => fieldPath(sourceOf(grid), String(field))
    const scripts = (events: string[], triggers: Triggers, anytime?: boolean) =>
      events.map((event) => written(grid[event], triggers, anytime))
    const columns = recordsIn<GridColumn>(grid.cols)
    const references = columns.filter((column) => fieldOf(column).holds === 'reference')
    return [
      ...columns.flatMap((column) => {
        const { field, formula, targetfield } = column
        if (!field || isBlank(formula)) return []
        // Without a target the column is written when the fields it reads change. With one, the
        // column itself is the trigger: quantity with the target double links lines.quantity to
        // lines.double.
        return isBlank(targetfield) || targetfield === field
          ? { from: new Set([...formulaTriggers(column)].map(path)), to: [path(field)] }
          : { from: new Set([path(field)]), to: [path(targetfield)] }
      }),
      ...references.flatMap((column) => [
        { from: new Set([path(column.field)]), to: fieldOf(column).filledFields.map(path) },
        written(column.options?.clickevent, () => [path(column.field)], false),
      ]),
      ...scripts(['afterrefer'], () => references.map(({ field }) => path(field))),
      ...['valuechanged', 'batcheditevent', 'batcheditevent1'].flatMap((event) =>
        ofChange(grid[event], path('*')),
      ),
      ...scripts(['beforeaddrow', 'afteraddrow', 'beforedelrow', 'afterdelrow'], () => [path('')]),
      ...scripts(['custombtnclick', 'tbbtnclick'], named, false),
    ]
  }

  return [
    ...ofChange(headChange, '*'),
    ...scripts.map((script) => written(script, () => [])),
    ...recordsIn<Record<string, unknown>>(watchs).map(ofWatch),
    ...controls
      .filter((control) => !columns.has(control))
      .flatMap((control) => (control.type === 'table' ? ofGrid(control) : ofControl(control))),
  ].filter(({ to }) => to.length)
}

const sourceOf = ({ datasource }: ControlDescriptor): string => String(datasource ?? '').toLowerCase()

const recordOf = (value: unknown): Record<string, unknown> =>
  typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {}
