import { copyObject } from '@/lib/format/text'
import type { ControlDescriptor } from '@common/design'
import type { Designer } from '../core/designer'
import { findHolder, pathTo } from '../core/tree'
import { placeIn, takeIn } from './canvas'

/** For the keyboard: puts a copy of a palette's entry behind the selected control, or at the end of the page. */
export function addControl(designer: Designer, entry: ControlDescriptor): void {
  const { selected, controls, kind } = designer
  const path = selected ? pathTo(controls.list, selected) : []
  const holder = path
    .slice(0, -1)
    .reverse()
    .find(({ type }) => type)
  const beside =
    holder && typeof selected?.key === 'string' ? findHolder(controls.list, selected.key) : undefined
  const list = beside?.list ?? controls.list
  const place = (beside?.index ?? placeIn(list, path[0] ?? {})) + 1 || list.length
  list.splice(place, 0, copyObject(entry))
  const control = list[place]
  if (!control) return
  const rule = kind.rules[holder?.type ?? 'page'] ?? kind.rules.page
  if (takeIn(designer, control, { rule, owner: holder })) designer.doSelect(control)
  else list.splice(place, 1)
}
