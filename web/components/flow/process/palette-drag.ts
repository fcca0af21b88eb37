/*
 * Lets palette entries be dragged onto an area. Pressing a button prepares a copy of it, the first
 * move puts that copy on the page, and a drop inside the area reports the entry with the copy's
 * upper left corner.
 */
import { onBeforeUnmount, type Ref } from 'vue'
import type { NodeEntry } from '@common/etl/palette'
import { keepFromClick } from '@/kit/follow-drag'
import { hold } from '../kit/pointer-drag'

interface Drop {
  entry: NodeEntry
  /** The upper left corner of what was dragged, in the window. */
  left: number
  top: number
}

/** Takes entries of a palette to the area on which they are dropped. A picture of the entry follows the pointer. */
export function usePaletteDrag(area: Readonly<Ref<HTMLElement | null>>, dropped: (drop: Drop) => void) {
  let ghost: HTMLElement | undefined
  // A drag may still be under way when the component goes, and its picture would stay behind.
  onBeforeUnmount(() => ghost?.remove())

  function nodeItemMouseDown(event: PointerEvent, entry: NodeEntry): void {
    const { target, clientX, clientY } = event
    // The press may land on something inside the button, so the button around it is looked up.
    const pressed = target instanceof Element && target.closest('button')
    if (event.button !== 0 || !pressed) return
    const box = pressed.getBoundingClientRect()
    // Keeps the pointer at the same spot of the picture: pressed at 110 on a button whose left
    // edge is at 100, the offset is 10, and a pointer at 300 puts the picture at 290.
    const offset = { left: clientX - box.left, top: clientY - box.top }
    const held = pressed.cloneNode(true) as HTMLElement
    ghost = held
    let isMoved = false
    const place = (x: number, y: number) =>
      Object.assign(held.style, { left: `${x - offset.left}px`, top: `${y - offset.top}px` })

    hold(event, document.documentElement, {
      move(x, y) {
        // A press without a move never shows the picture, and `drop` then leaves the click alone.
        if (!isMoved) {
          isMoved = true
          Object.assign(held.style, {
            position: 'fixed',
            zIndex: '3000',
            width: `${box.width}px`,
            margin: '0',
            pointerEvents: 'none',
            opacity: '0.85',
          })
          pressed.after(held)
        }
        place(x, y)
      },
      drop({ clientX: x, clientY: y }) {
        held.remove()
        if (isMoved) keepFromClick()
        if (!isMoved || !area.value) return
        const { left, right, top, bottom } = area.value.getBoundingClientRect()
        // The pointer decides, not the picture's corner, and the very edge counts as outside.
        if (x <= left || x >= right || y <= top || y >= bottom) return
        dropped({ entry, left: x - offset.left, top: y - offset.top })
      },
      giveUp: () => held.remove(),
    })
  }

  return { nodeItemMouseDown }
}
