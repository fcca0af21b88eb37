import { onMounted, onUnmounted, type Ref } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { placeOf } from '@/kit/put-back'
import { dragGroup } from '../core/drop'
import { edgeScroll } from './edge-scroll'

export const dragOptions = {
  group: dragGroup,
  // The canvas scrolls by itself: the library's timers go on after the pointer has left the edge.
  scroll: false,
  animation: 200,
  ghostClass: 'ghost11',
  /** Over the first half of a control means before it, over the second half behind it. */
  invertSwap: true,
  swapThreshold: 1,
  /** What is held beside an empty list is not for it, but for the space between two containers. */
  emptyInsertThreshold: 0,
} as const

/** What happens while a control is dragged from list to list. */
export const drag: { refused?: ControlDescriptor } = {}

/**
 * The library drops a control where it was seen last, also when the user lets go outside the canvas or presses Escape.
 * Here it goes back to its old place before the library looks.
 */
export function useCancelledDrags(canvas: Readonly<Ref<HTMLElement | null>>): void {
  let start: { element: Element; putBack: () => void } | undefined
  const edges = edgeScroll()

  function begin({ target }: DragEvent): void {
    start = target instanceof Element ? { element: target, putBack: placeOf(target) } : undefined
    document.body.classList.toggle('dragging', Boolean(start))
  }
  function end({ type, target }: DragEvent): void {
    const isDropped = type === 'drop' && target instanceof Node && canvas.value?.contains(target)
    if (start && !isDropped && canvas.value?.contains(start.element)) start.putBack()
    edges.follow()
    document.body.classList.remove('dragging')
    canvas.value?.classList.remove('left')
    // The keys go on with what was dropped.
    if (start && isDropped) canvas.value?.focus({ preventScroll: true })
    start = undefined
  }
  /** Between its lists, too, the canvas takes what is held over it. Outside it no place is shown. */
  function over(event: DragEvent): void {
    if (!start) return
    const isInside = event.target instanceof Node && Boolean(canvas.value?.contains(event.target))
    if (isInside) event.preventDefault()
    edges.follow(isInside ? event : undefined)
    canvas.value?.classList.toggle('left', !isInside)
  }

  onMounted(() => {
    window.addEventListener('dragstart', begin, true)
    window.addEventListener('dragover', over, true)
    window.addEventListener('drop', end, true)
    window.addEventListener('dragend', end, true)
  })
  onUnmounted(() => {
    window.removeEventListener('dragstart', begin, true)
    window.removeEventListener('dragover', over, true)
    window.removeEventListener('drop', end, true)
    window.removeEventListener('dragend', end, true)
  })
}
