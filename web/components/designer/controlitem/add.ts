import { copyObject } from '@/lib/format/text'
import type { ControlDescriptor } from '@common/design'
import { toast } from '@/lib/messages'
import type { Designer } from '../core/designer'
import { dragGroup, type DropRule } from '../core/drop'
import { findHolder, pathTo, roomIn } from '../core/tree'
import { placeIn, takeIn } from './canvas'

interface Place {
  list: ControlDescriptor[]
  index: number
  rule: DropRule
  owner?: ControlDescriptor | undefined
}

/** For the keyboard: puts a copy of a palette's entry behind the selected control, or at the end of the page. */
export function addControl(designer: Designer, entry: ControlDescriptor, group = dragGroup): void {
  const place = placeFor(designer, group)
  if (!place) return toast.warning('请先添加布局容器')
  const { list, index, rule, owner } = place
  list.splice(index, 0, copyObject(entry))
  const control = list[index]
  if (!control) return
  if (takeIn(designer, control, { rule, owner })) designer.doSelect(control)
  else list.splice(index, 1)
}

function placeFor({ selected, controls: { list }, kind }: Designer, group: string): Place | undefined {
  const path = selected ? pathTo(list, selected) : []
  const takes = (rule: DropRule) => (rule.group ?? dragGroup) === group
  const { page } = kind.rules
  const [row] = path
  const afterRow = { list, index: placeIn(list, row ?? {}) + 1 || list.length, rule: page }

  // Behind the selected control, or behind the first one around it that stands in a list for such entries.
  while (path.length > 1) {
    const control = path.pop()
    const owner = path.filter(({ type }) => type).at(-1)
    const rule = kind.rules[owner?.type ?? ''] ?? page
    const holder = control?.type && control.key ? findHolder(list, control.key) : undefined
    if (holder && takes(rule)) return { list: holder.list, index: holder.index + 1, rule, owner }
  }
  if (takes(page)) return afterRow
  return inside(row ?? list.at(-1), kind.rules)
}

function inside(owner: ControlDescriptor | undefined, rules: Designer['kind']['rules']): Place | undefined {
  const rule = rules[owner?.type ?? '']
  const list = rule && roomIn(owner)
  return list && { list, index: list.length, rule, owner }
}
