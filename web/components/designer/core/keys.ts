import { freeClass } from '@common/control-names'
import { walkStored, type ControlDescriptor } from '@common/design'
import { say } from '@common/sentence'
import { newKey, renewKeys } from '@/lib/format/keys'
import { toast } from '@/lib/messages'
import type { ButtonStates } from './button-states'
import { renameReferences } from './control-references'
import type { DesignerMembers } from './designer'
import { walkAllGroups } from './tree'

/** Gives a copy, and all in it, keys, names and files that nothing else in a design has. What it holds goes on belonging together. */
export function renew(
  copy: ControlDescriptor,
  { controls: { list }, statesFor }: Pick<DesignerMembers & ButtonStates, 'controls' | 'statesFor'>,
): void {
  copy.key ||= 'new'
  copy.name ||= 'new'
  const copied = [...walkStored([copy])].filter(({ name }) => name)
  const former = copied.map(({ name }) => name)
  renewKeys([copy], keysFor(list))
  const names = new Map(copied.map(({ name }, place) => [former[place], name]))
  renameReferences([copy], names)
  for (const [name, next] of names) statesFor(name)(next)
  // Whatever names a control that was cut goes on doing so.
  for (const { name } of walkStored(list)) names.delete(name)
  renameReferences(list, names)
  keepFilesApart(copy, list)
}

function keepFilesApart(copy: ControlDescriptor, design: readonly ControlDescriptor[]): void {
  const taken = new Set([...walkStored(design)].map(({ options }) => options?.classcode))
  const own = new Map<unknown, string>()
  for (const { options } of walkStored([copy])) {
    const code = options?.classcode
    if (!options || !code) continue
    const free = own.get(code) ?? freeClass(String(code), taken)
    own.set(code, free)
    taken.add(free)
    options.classcode = free
  }
  // A copy that phones have in the source's place is to show the same files.
  const apart = [...own].flatMap(([code, free]) => (free === code ? [] : free))
  if (apart.length) toast.note(say`复制的上传控件不显示原控件的文件，其分类编号为 ${apart}`, 6000)
}

/** Makes keys that nothing in a design has. */
export function keysFor(design: readonly ControlDescriptor[]): () => string {
  let taken: Set<unknown> | undefined
  return () => {
    taken ??= new Set([...walkAllGroups(design)].map(({ key }) => key))
    let key
    do key = newKey()
    while (taken.has(key))
    return key
  }
}
