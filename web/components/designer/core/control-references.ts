import { toRaw } from 'vue'
import { walkStored, type ControlDescriptor, type FormDesign } from '@common/design'
import { walkAllGroups } from './tree'

/** The settings by which a control names another one of its design: a list, or a block that pops up. */
const nameSettings = ['gridconfig', 'filterpanel', 'tablename']

interface Reference {
  control: ControlDescriptor
  settings: Record<string, unknown>
  key: string
}

/** Every setting that names a control. */
function referencesIn(controls: Iterable<ControlDescriptor>): Reference[] {
  return [...controls].flatMap((control) =>
    [control as Record<string, unknown>, control.options ?? {}].flatMap((settings) =>
      nameSettings.filter((key) => settings[key]).map((key) => ({ control, settings, key })),
    ),
  )
}

/** The controls that name one which the design hasn't. */
export function withLostReferences(list: readonly ControlDescriptor[]): ControlDescriptor[] {
  const names = new Set<unknown>([...walkAllGroups(list)].map(({ name }) => name))
  return referencesIn(walkAllGroups(list))
    .filter(({ settings, key }) => !names.has(settings[key]))
    .map(({ control }) => control)
}

/** For controls that have got other names, by their former ones. */
export function renameReferences(
  list: readonly ControlDescriptor[],
  names: ReadonlyMap<unknown, unknown>,
): void {
  for (const { settings, key } of referencesIn(walkStored(list)))
    if (names.has(settings[key])) settings[key] = names.get(settings[key])
}

/** Gives each setting that names this control another name; nothing where several controls share the present one. */
export function referencesTo(
  control: ControlDescriptor,
  list: readonly ControlDescriptor[],
): (name: unknown) => void {
  const { name } = control
  if (!name) return () => undefined
  const controls = [...walkStored(list)]
  // While a control is dragged it stands in two lists.
  const named = new Set(controls.filter((other) => other.name === name).map(toRaw))
  if (named.size !== 1) return () => undefined
  const found = referencesIn(controls).filter(({ settings, key }) => settings[key] === name)
  return (next) => {
    for (const { settings, key } of found) settings[key] = next
  }
}

const word = String.raw`[\p{L}_$][\p{L}\p{N}_$]*`
const naming = [
  ...['findControl', 'loadListData', 'refreshList', 'followRecords', 'doExportList', 'showPrintModal'],
  ...['doFilter', 'clearTableFilter', 'setBodyVisible', 'setBodyReadonly', 'setSelection', 'clearSelection'],
]
/** How scripts name a control of their own page. Elsewhere the same word may be a data set, or stand on another page. */
const calls = new RegExp(
  String.raw`(\bthis\.(?:form\.)?(?:tbrefs\??\.|(?:${naming.join('|')})\(\s*['"\x60]))(${word})`,
  'gu',
)

/** The same for scripts, which are read anew each time: they may be edited between two names. */
export function scriptsNaming(control: ControlDescriptor, design: FormDesign): (name: unknown) => void {
  let known = control.name
  return (next) => {
    // While it is typed, the name may be another control's for a moment, or none that scripts can write.
    const others = [...walkStored(design.list)].filter((other) => toRaw(other) !== toRaw(control))
    const isShared = others.some(({ name }) => name === known || name === next)
    if (!known || isShared || !new RegExp(`^${word}$`, 'u').test(String(next ?? ''))) return
    const rename = (all: string, call: string, name: string) => (name === known ? call + String(next) : all)
    rewrite(design, (text) => text.replace(calls, rename))
    known = String(next)
  }
}

function rewrite(part: object, edit: (text: string) => string): void {
  const settings = part as Record<string, unknown>
  for (const [key, value] of Object.entries(settings)) {
    if (typeof value === 'object' && value !== null) rewrite(value, edit)
    else if (typeof value === 'string' && edit(value) !== value) settings[key] = edit(value)
  }
}
