import type { ObjectDirective } from 'vue'

const boxes = new WeakMap<EventTarget, { isUntouched: boolean; text: string }>()

/** Whether the value in a box of this kind is still to be typed anew. */
export const isUntouched = (box: EventTarget | null) => !!box && boxes.get(box)?.isUntouched === true

/** By key or script. A mouse that is down places the cursor yet. */
function enter({ currentTarget }: Event): void {
  const box = currentTarget as HTMLInputElement
  if (isUntouched(box) && !box.matches(':active')) box.select()
}

/** In a selected text, browsers would drag it in place of marking a part, and place the cursor only after the click. */
function press(event: MouseEvent): void {
  const isPlain = !event.button && !event.shiftKey && !event.ctrlKey
  const box = event.currentTarget as HTMLInputElement
  if (isPlain && isUntouched(box)) box.setSelectionRange(0, 0)
}

/** A double click marks a part by itself. */
function click({ currentTarget, detail }: MouseEvent): void {
  const box = currentTarget as HTMLInputElement
  const isMarked = detail < 2 && box.selectionStart !== box.selectionEnd
  if (isUntouched(box) && !isMarked) box.select()
}

/**
 * For numbers, codes, dates and choices, which people type anew; in texts they go on. True as long as nothing was typed:
 * the whole value is selected then, however its box is entered or clicked and whoever fills it in, unless the mouse has
 * marked a part of it. From the first key on, clicks place the cursor.
 */
export const typedAnew: ObjectDirective<HTMLInputElement, boolean> = {
  created(box, { value }) {
    boxes.set(box, { isUntouched: value, text: '' })
    box.addEventListener('focus', enter)
    box.addEventListener('mousedown', press)
    box.addEventListener('click', click)
    // Somebody may paste by mouse.
    box.addEventListener('contextmenu', click)
  },
  beforeUpdate(box, { value }) {
    boxes.set(box, { isUntouched: value, text: box.value })
  },
  updated(box, { value, oldValue }) {
    const isFilled = !oldValue || boxes.get(box)?.text !== box.value
    if (value && isFilled && box === document.activeElement) box.select()
  },
}
