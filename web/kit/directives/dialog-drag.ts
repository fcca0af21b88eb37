import type { Directive } from 'vue'
import './dialog-drag.css'
import { followDrag } from '../follow-drag'

declare global {
  interface Window {
    /** The property panel that was opened last. */
    panelhost?: Record<string, unknown>
  }
}

/**
 * Attributes that let the user move a dialog of the control kit by its header: `<KitDialog v-bind="movableDialog">`.
 * The kit draws its dialogs at another place of the page, where a directive on them doesn't reach.
 */
export const movableDialog = {
  class: 'movable-dialog',
  onMousedown: startMove,
  onDblclick: moveBack,
}

/** The focus goes to the box of a dialog that opens. With these attributes screen readers say which one it is. */
export const titledBox = (title: string) => ({ role: 'document', 'aria-label': title })

/** The same as a directive, for an element that is a dialog's box or holds one. */
export const dialogDrag: Directive<HTMLElement> = {
  mounted(element) {
    element.classList.add(movableDialog.class)
    element.addEventListener('mousedown', startMove)
    element.addEventListener('dblclick', moveBack)
  },
}

/** The dialog whose header the event happened on; a dialog inside another one moves alone. */
function pressedDialog({ currentTarget, target }: MouseEvent): HTMLElement | undefined {
  if (!(currentTarget instanceof HTMLElement && target instanceof Element)) return undefined
  const box = currentTarget.matches('.el-dialog')
    ? currentTarget
    : currentTarget.querySelector<HTMLElement>('.el-dialog')
  return box && target.closest('.el-dialog__header')?.parentElement === box ? box : undefined
}

function startMove(press: MouseEvent): void {
  const box = pressedDialog(press)
  if (!box || press.button !== 0) return
  const edges = box.getBoundingClientRect()
  const style = getComputedStyle(box)
  const left = parseFloat(style.left) || 0
  const top = parseFloat(style.top) || 0
  const place = (x: number, y: number) => {
    box.style.left = `${left + x}px`
    box.style.top = `${top + y}px`
  }

  followDrag(press, {
    move(event) {
      const x = held(event.clientX - press.clientX, -edges.left, innerWidth - edges.right)
      const y = held(event.clientY - press.clientY, -edges.top, innerHeight - edges.bottom)
      place(x, y)
    },
    giveUp: () => place(0, 0),
  })
}

/** A dialog larger than the window keeps its header in reach. */
function held(offset: number, least: number, most: number): number {
  return Math.max(Math.min(offset, most), least)
}

/** A double-click puts the dialog back and flips the panel's full-screen switch that the dialog names. */
function moveBack(event: MouseEvent): void {
  const box = pressedDialog(event)
  const name = box?.closest('[para]')?.getAttribute('para')
  if (!box || !name) return
  box.style.left = '0px'
  box.style.top = '0px'
  const panel = window.panelhost
  if (panel) panel[name] = !panel[name]
}
