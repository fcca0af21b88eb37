import type { Ref, WritableComputedRef } from 'vue'
import { useDraggable, type DraggableEvent, type UseDraggableOptions } from 'vue-draggable-plus'
import { fingerRest } from './directives/grip'
import './drag-list.css'
import { edgeScroll } from './edge-scroll'
import { followDrag, keepFromClick } from './follow-drag'
import { placeOf } from './put-back'

export interface DragListOptions<Entry> extends UseDraggableOptions<Entry> {
  /** Whether an entry can be dragged by what was pressed. */
  isHeld?(pressed: Element, entry: HTMLElement): boolean
  /** An entry of the list was let go where nothing takes it. */
  onMissed?(place: Element): void
}

/** What the library's types don't tell. */
interface Sorter {
  options: { delay?: number }
  /** Puts the entry where the pointer is now. */
  _emulateDragOver(): void
}

/**
 * A list whose entries are dragged into another order, or into another list of its group: by mouse, and by a finger that
 * rests first or takes a `.drag-handle`. Let go beside the list, or outside the `.drag-area` around it, an entry goes back
 * to where it was, as it does by Escape.
 */
export function useDragList<Entry>(
  root: Readonly<Ref<HTMLElement | null>>,
  entries: WritableComputedRef<Entry[]>,
  { isHeld, onMissed, ...options }: DragListOptions<Entry>,
): void {
  let sorter: Sorter | undefined
  let finger = new AbortController()

  /** The library would go on scrolling, and the browser open its menu. */
  function hold({ item, originalEvent }: DraggableEvent & { originalEvent?: Event }): void {
    if (!isFinger(originalEvent)) return
    finger = new AbortController()
    item.classList.add('drag-held')
    for (const type of ['touchmove', 'contextmenu'])
      addEventListener(type, (event) => event.preventDefault(), { signal: finger.signal, passive: false })
  }
  function leave({ item }: DraggableEvent): void {
    finger.abort()
    item.classList.remove('drag-held')
  }

  function start({ item }: DraggableEvent): void {
    const putBack = placeOf(item)
    const list = item.parentElement
    const edges = edgeScroll()
    const isOver = (place: Element | null) =>
      Boolean((item.closest('.drag-area') ?? item.parentElement)?.contains(place))
    const end = () => {
      edges.end()
      item.classList.remove('drag-outside')
      document.documentElement.classList.remove('dragging')
    }
    document.documentElement.classList.add('dragging')
    // A mouse that is pulled marks the text below it, until this is known for a drag.
    getSelection()?.removeAllRanges()
    // The library has seen the pointer move.
    followDrag(new PointerEvent('pointerdown'), {
      move({ clientX, clientY }) {
        const place = document.elementFromPoint(clientX, clientY)
        edges.follow(place, clientY)
        item.classList.toggle('drag-outside', !isOver(place))
      },
      drop({ clientX, clientY }) {
        end()
        keepFromClick()
        sorter?._emulateDragOver()
        const place = document.elementFromPoint(clientX, clientY)
        if (isOver(place)) return
        if (place && item.parentElement === list) onMissed?.(place)
        putBack()
      },
      giveUp() {
        end()
        putBack()
        document.dispatchEvent(new MouseEvent('mouseup'))
      },
    })
  }

  useDraggable(root, entries, {
    animation: 150,
    draggable: '>*',
    clone: (entry) => entry,
    ...options,
    // The browser's own way of dragging knows no fingers, and not every browser drags buttons.
    forceFallback: true,
    fallbackOnBody: true,
    fallbackClass: 'drag-copy',
    fallbackTolerance: 5,
    scroll: false,
    delayOnTouchOnly: true,
    touchStartThreshold: 10,
    preventOnFilter: false,
    filter(event: Event, entry: HTMLElement, list: unknown) {
      const pressed = event.target as Element
      sorter = list as Sorter
      sorter.options.delay = pressed.closest('.drag-handle') ? 0 : fingerRest
      // Text in an input is selected with the pointer.
      return (
        pressed.closest('input, textarea, [contenteditable]') !== null || isHeld?.(pressed, entry) === false
      )
    },
    onChoose: hold,
    onUnchoose: leave,
    onStart: start,
  })
}

const isFinger = (event: Event | undefined): boolean =>
  event?.type === 'touchstart' || (event as PointerEvent | undefined)?.pointerType === 'touch'
