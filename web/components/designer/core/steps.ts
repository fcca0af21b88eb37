import { toRaw, watch } from 'vue'
import { childLists, recordsIn, walkStored, type ControlDescriptor } from '@common/design'
import { toast } from '@/lib/messages'
import type { ButtonStates } from './button-states'
import type { DesignerMembers } from './designer'
import { createHistory, type History } from './history'
import { pathTo } from './tree'

type Edited = Pick<DesignerMembers, 'controls' | 'selected' | 'doSelect' | 'selForm' | 'isUnsaved'> &
  ButtonStates

/** The steps by which a design was changed since it was opened. */
export function designSteps(host: Edited): History<string> {
  function restore(state: string): void {
    const { selected, controls, btnstatus } = host
    const settings = JSON.stringify(controls.form)
    const known = looksOf(controls.list)
    // Its name may change, which everything that names it would follow.
    host.selected = null
    const stored = JSON.parse(state) as Pick<Edited, 'controls' | 'btnstatus'>
    restored(controls, stored.controls, entriesOf(controls.list))
    host.btnstatus = stored.btnstatus
    host.isUnsaved = true
    // What has changed is seen, wherever it stands.
    const changed = changedSince(known, looksOf(controls.list), selected?.key)
    if (!changed && settings !== JSON.stringify(controls.form)) host.selForm()
    else {
      const isThere = selected === controls.form || (selected && pathTo(controls.list, selected).length > 0)
      host.doSelect(changed ?? (isThere ? selected : null))
    }
    if (JSON.stringify(btnstatus) !== JSON.stringify(stored.btnstatus)) toast.note('按钮状态机也改回了')
  }

  const steps = createHistory({
    stateOf() {
      const { controls, btnstatus } = toRaw(host)
      return JSON.stringify({ controls, btnstatus })
    },
    isSame: (one, other) => one === other,
    restore,
    subject: () => toRaw(host.selected),
    longest: 50,
  })
  watch(() => host.controls, steps.forget, { immediate: true })
  watch(() => host.selected, steps.settle)
  return steps
}

/** What can be seen of a control, or of a part of it such as a column: its own settings, and where it stands. */
interface Look {
  control: ControlDescriptor
  own: string
  /** What holds it, by key. */
  parent: string
  index: number
}

function looksOf(list: unknown, parent = '', owner?: ControlDescriptor): Map<unknown, Look> {
  const looks = new Map<unknown, Look>()
  recordsIn<ControlDescriptor>(list).forEach((control, index) => {
    const lists: unknown[] = childLists(control).map(toRaw)
    const own = JSON.stringify(toRaw(control), (_name, value: unknown) =>
      lists.includes(toRaw(value)) ? undefined : value,
    )
    const key = control.key ?? `${parent} ${index}`
    const shown = control.type || !owner ? control : owner
    looks.set(key, { control: shown, own, parent, index })
    for (const children of lists)
      for (const [at, look] of looksOf(children, String(key), shown)) looks.set(at, look)
  })
  return looks
}

/** The control that has come, else the one that has other settings, else the one that stands elsewhere. */
function changedSince(
  before: Map<unknown, Look>,
  now: Map<unknown, Look>,
  selected: unknown,
): ControlDescriptor | undefined {
  const differs = (name: 'own' | 'parent') =>
    [...now].find(([key, look]) => before.has(key) && before.get(key)?.[name] !== look[name])
  const [, found] =
    [...now].find(([key]) => !before.has(key)) ??
    differs('own') ??
    differs('parent') ??
    farthest(before, now, selected)
  return found?.control
}

/** Those that it has passed have moved by one place only. Of two that have changed places, it is the selected one. */
function farthest(
  before: Map<unknown, Look>,
  now: Map<unknown, Look>,
  selected: unknown,
): [unknown, Look] | [] {
  const way = ([key, { index }]: [unknown, Look]) => {
    const places = Math.abs(index - (before.get(key)?.index ?? index))
    return places && places + (key === selected ? 0.5 : 0)
  }
  const [first] = [...now].filter(way).sort((one, other) => way(other) - way(one))
  return first ?? []
}

type Settings = Record<string, unknown>
type Entries = Map<unknown, ControlDescriptor>

const isRecord = (value: unknown): value is Settings => typeof value === 'object' && value !== null

const entriesOf = (list: readonly ControlDescriptor[]): Entries =>
  new Map([...walkStored(list)].flatMap((entry) => (entry.key ? [[entry.key, entry]] : [])))

/** Makes a part of the design what it was. Controls stay the same objects, by which the page knows them. */
function restore(part: Settings, stored: Settings, entries: Entries): void {
  for (const name of Object.keys(part)) if (!Object.hasOwn(stored, name)) delete part[name]
  for (const [name, value] of Object.entries(stored)) part[name] = restored(part[name], value, entries)
}

function restored(value: unknown, stored: unknown, entries: Entries): unknown {
  if (Array.isArray(stored)) {
    const list = Array.isArray(value) ? value : []
    const next = stored.map((entry: unknown, place) => {
      if (!isRecord(entry) || Array.isArray(entry)) return entry
      const same = entry.key ? entries.get(entry.key) : list[place]
      entries.delete(entry.key)
      return isRecord(same) && same.key === entry.key ? restored(same, entry, entries) : entry
    })
    list.splice(0, list.length, ...next)
    return list
  }
  if (!isRecord(stored) || !isRecord(value) || Array.isArray(value)) return stored
  restore(value, stored, entries)
  return value
}
