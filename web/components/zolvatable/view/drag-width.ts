import type { GridColumn } from '@common/design'
import { followDrag } from '@/kit/follow-drag'

const least = 40

/** Follows the pointer from a column's edge and gives the column its new width; `done` is told the last one. */
export function dragWidth(
  event: PointerEvent,
  column: GridColumn,
  shown: number,
  done: (width: number) => void,
): void {
  event.preventDefault()
  const { clientX: start, pointerId, currentTarget } = event
  if (!(currentTarget instanceof HTMLElement)) return
  const { width: before } = column
  const head = currentTarget.parentElement
  const headWidth = head?.offsetWidth
  let last = shown
  const giveUp = () => (column.width = before)
  currentTarget.setPointerCapture(pointerId)
  followDrag(event, {
    move({ clientX }) {
      last = Math.max(least, Math.round(shown + clientX - start))
      column.width = last
    },
    // Figures keep the room that they need, however far the edge was dragged.
    drop: () => (head?.offsetWidth === headWidth ? giveUp() : done(last)),
    giveUp,
  })
}
