import type { ObjectDirective } from 'vue'
import { isMovedByMask } from '../keyboard-hold'
import { isWindowLeft } from './drop'

interface Box {
  /** Its value is still to be typed anew. */
  isUntouched: boolean
  /** What stood there before anybody typed. */
  text: string
  /** Where the mouse went down. */
  pressedAt?: number
  /** What has taken the keyboard from within the value, and gives it back there: nobody enters the box then. */
  interruption?: 'window' | 'mask' | undefined
}

const boxes = new WeakMap<EventTarget, Box>()
const stateOf = (box: EventTarget | null) => (box ? boxes.get(box) : undefined)

export const isUntouched = (box: EventTarget | null) => stateOf(box)?.isUntouched === true

/** Also when what was typed has been taken back, such as a word that was given up. */
function isAsBefore(box: HTMLInputElement): boolean {
  const state = stateOf(box)
  return state?.isUntouched === true || state?.text === box.value
}

/** The first key comes, and what it changes stands there as it is typed. */
function noteText({ currentTarget }: Event): void {
  const box = currentTarget as HTMLInputElement
  const state = stateOf(box)
  if (state?.isUntouched) state.text = box.value
}

/** By key or script. A mouse that is down places the cursor yet. */
function enter(event: Event): void {
  const box = event.currentTarget as HTMLInputElement
  const state = stateOf(event.currentTarget)
  const isBack = state?.interruption === (isMovedByMask() ? 'mask' : 'window')
  if (state?.isUntouched && !isBack && !box.matches(':active')) box.select()
}

function leave(event: Event): void {
  const state = stateOf(event.currentTarget)
  if (state) state.interruption = isMovedByMask() ? 'mask' : isWindowLeft(event) ? 'window' : undefined
}

/** In a selected text, browsers would drag it in place of marking a part, and place the cursor only after the click. */
function press(event: MouseEvent): void {
  const isPlain = !event.button && !event.shiftKey && !event.ctrlKey
  const box = event.currentTarget as HTMLInputElement
  const state = stateOf(box)
  if (state) state.pressedAt = event.clientX
  if (!isPlain || !isAsBefore(box)) return
  // What was marked when the box was left stays so in sight, and is no selection to `setSelectionRange`.
  if (box !== document.activeElement) getSelection()?.removeAllRanges()
  box.setSelectionRange(0, 0)
}

/** A double click marks a part by itself, and so does a hand that moves a little while it clicks. */
function click({ currentTarget, type, detail, clientX, shiftKey }: MouseEvent): void {
  const box = currentTarget as HTMLInputElement
  const { pressedAt = clientX } = stateOf(box) ?? {}
  const isMeant = type === 'contextmenu' || shiftKey || (detail < 2 && Math.abs(clientX - pressedAt) > 4)
  if (isAsBefore(box) && !(isMeant && box.selectionStart !== box.selectionEnd)) box.select()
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
    box.addEventListener('blur', leave)
    box.addEventListener('mousedown', press)
    box.addEventListener('click', click)
    // Somebody may paste by mouse.
    box.addEventListener('contextmenu', click)
  },
  mounted(box) {
    // After the box's own listeners: some write their value otherwise as soon as somebody types.
    box.addEventListener('beforeinput', noteText)
  },
  beforeUpdate(box, { value, oldValue }) {
    const state = boxes.get(box)
    if (!state) return
    state.isUntouched = value
    if (value && oldValue) state.text = box.value
  },
  updated(box, { value, oldValue }) {
    const state = boxes.get(box)
    if (!value || !state || (oldValue && state.text === box.value)) return
    state.interruption = undefined
    if (box === document.activeElement) box.select()
  },
}
