import { copyObject } from '@/lib/format/text'
import type { ControlDescriptor } from '@common/design'
import { toast } from '@/lib/messages'
import type { Designer } from '../core/designer'
import { dragGroup } from '../core/drop'
import { placeFor } from '../core/place'
import { takeIn } from './canvas'

/** For what stands in rows alone, such as the widgets of a big screen. */
const needsRow = (designer: Designer) =>
  designer.controls.list.some(({ type }) => type === 'layout') ? '该控件需放在布局容器中' : '请先添加布局容器'

/** The list under the pointer doesn't take it, and says nothing by itself. */
export function tellNotTaken(designer: Designer, group = dragGroup): void {
  const { page } = designer.kind.rules
  if ((page.group ?? dragGroup) !== group) toast.warning(needsRow(designer))
}

/** For the keyboard: puts a copy of a palette's entry behind the selected control, or at the end of the page. */
export function addControl(designer: Designer, entry: ControlDescriptor, group = dragGroup): void {
  const place = placeFor(designer, entry, { group })
  if (!place) return toast.warning(needsRow(designer))
  const { list, index, rule } = place
  list.splice(index, 0, copyObject(entry))
  const control = list[index]
  if (control) takeIn(designer, control, rule)
}
