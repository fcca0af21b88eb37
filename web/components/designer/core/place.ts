import type { ControlDescriptor } from '@common/design'
import type { DesignerMembers } from './designer'
import { dragGroup, warningAbout, type DropRule } from './drop'
import { allGroups, pathTo, placeIn, roomIn } from './tree'

export interface Place {
  list: ControlDescriptor[]
  index: number
  rule: DropRule
}

interface PlaceOptions {
  /** Only lists that name this group. */
  group?: string
  /** At the end of the selected control's list, not right behind the control. */
  atEnd?: boolean
}

/**
 * Where a control goes for which nobody has pointed out a place: behind the selected one. Where it does not belong, it
 * goes behind what it would have stood in, or into a row when it can't stand on the page itself.
 */
export function placeFor(
  { selected, controls: { list }, kind: { rules } }: Pick<DesignerMembers, 'selected' | 'controls' | 'kind'>,
  control: ControlDescriptor,
  { group, atEnd = false }: PlaceOptions = {},
): Place | undefined {
  const belongsInto = (rule: DropRule | undefined): rule is DropRule =>
    rule !== undefined &&
    (!group || (rule.group ?? dragGroup) === group) &&
    (!rule.holds || rule.holds.includes(control.type ?? '')) &&
    !warningAbout(control, rule)

  const path = selected ? pathTo(list, selected) : []
  for (const [depth, before] of [...path.entries()].reverse()) {
    // Columns are moved with their row.
    if (!before.type) continue
    const around = path.slice(0, depth)
    const owner = around.filter(({ type }) => type).at(-1)
    const rule = owner ? rules[owner.type ?? ''] : rules.page
    const parent = around.at(-1)
    const holder = parent ? allGroups(parent).find((group) => placeIn(group, before) >= 0) : list
    if (!holder || !belongsInto(rule)) continue
    const isEnd = atEnd && depth === path.length - 1
    return { list: holder, index: isEnd ? holder.length : placeIn(holder, before) + 1, rule }
  }
  if (belongsInto(rules.page)) return { list, index: list.length, rule: rules.page }

  const row = path[0] ?? list.at(-1)
  const rule = rules[row?.type ?? '']
  const room = belongsInto(rule) && roomIn(row)
  return room ? { list: room, index: room.length, rule } : undefined
}
