import { nextTick } from 'vue'
import { isWordKey } from '@common/word-keys'
import { isLender, isMovedByMask } from '../keyboard-hold'
import { followWords } from '../typed-keys'
import { isInterrupted } from './drop'
import { giveBackMarked, keepUndoInField } from './own-undo'

/** Numbers, codes, dates and choices are typed anew. In texts people go on. */
const typedAnew = 'input:is([inputmode=decimal], [inputmode=numeric], [data-typed-anew])'
export const isTypedAnew = (box: unknown): box is HTMLInputElement =>
  box instanceof HTMLInputElement && box.matches(typedAnew)

/** While the keyboard is in a box whose value is typed anew. */
interface Visit {
  box: HTMLInputElement
  /** What stood there before anybody typed. */
  before: string
  /** True until the page is drawn: what scripts make of it at once, such as capitals, counts as typed. */
  typed?: string | true | undefined
  /** What has taken the keyboard from within the value, and gives it back there: nobody enters the box then. */
  interruption?: 'window' | 'mask' | undefined
}

let visit: Visit | undefined
/** Where the mouse went down. */
let pressedAt = 0

/** What scripts have written since is no longer typed, nor is what was taken back. */
function isTyped(box: unknown): boolean {
  if (visit?.box !== box || !visit) return false
  const { before, typed } = visit
  return typed === true || (typed !== undefined && typed !== before && typed === visit.box.value)
}

/** A value that the next key replaces. */
export const isUntouched = (box: unknown) => isTypedAnew(box) && !isTyped(box)

/** What was typed has become the box's value, or was given up: the next key replaces that, unless the window was left. */
export function settle(box: unknown): void {
  if (writtenIn === box) endWriting()
  if (!visit || visit.box !== box || !document.hasFocus()) return
  visit.typed = undefined
  const { box: settled } = visit
  void nextTick(() => {
    if (settled === document.activeElement && isUntouched(settled)) settled.select()
  })
}

const interrupter = () => (isMovedByMask() ? 'mask' : 'window')

/** By key or script. A mouse that is down places the cursor yet. */
function enter({ target }: FocusEvent): void {
  const isBack =
    visit?.box === target && visit.interruption === interrupter() && visit.before === visit.box.value
  if (isBack || isTyped(target)) return
  visit = isTypedAnew(target) ? { box: target, before: target.value } : undefined
  if (visit && !visit.box.matches(':active')) visit.box.select()
}

function leave(event: FocusEvent): void {
  if (visit?.box !== event.target || !visit) return
  if (isInterrupted(event) || isMovedByMask()) visit.interruption = interrupter()
  else visit = undefined
}

/** In a selected text, browsers would drag it in place of marking a part, and place the cursor only after the click. */
function press({ target, button, clientX, shiftKey, ctrlKey }: MouseEvent): void {
  pressedAt = clientX
  if (target !== writtenIn) writings++
  if (button || shiftKey || ctrlKey || !isTypedAnew(target) || isTyped(target)) return
  // What was marked when the box was left stays so in sight, and is no selection to `setSelectionRange`.
  if (target !== document.activeElement) getSelection()?.removeAllRanges()
  target.setSelectionRange(0, 0)
}

/** A double click marks a part by itself, and so does a hand that moves while it clicks, unless it only trembles. */
function click({ target, type, detail, clientX, shiftKey }: MouseEvent): void {
  if (!isTypedAnew(target) || isTyped(target)) return
  const isMeant = type === 'contextmenu' || shiftKey || (detail < 2 && Math.abs(clientX - pressedAt) > 4)
  if (!isMeant || target.selectionStart === target.selectionEnd) target.select()
}

/** The first key comes, and what it changes stands there as it is typed. */
function noteBefore({ target }: Event): void {
  if (visit?.box === target && !isTyped(target)) visit.before = visit.box.value
}

/** Where somebody has begun to write, and not ended it by a key or by going on. */
let writtenIn: EventTarget | null = null
const endWriting = () => void (writtenIn = null)

/** Browsers tell of a change, too, when another window or the app around the page takes the keyboard. */
function goOn(event: Event): void {
  const isBack = event.type === 'focusin' && event.target === writtenIn
  if (!isBack && !isInterrupted(event)) endWriting()
}

/** For what would take the keyboard by itself. */
export const isWriting = (): boolean =>
  writtenIn !== null && (writtenIn === document.activeElement || isLender(writtenIn))

/** How often somebody has begun to write, or has gone elsewhere by mouse to do so. */
let writings = 0

/** From now on: whether somebody writes, has written or is about to, in a further box. */
export function followWriter(): () => boolean {
  const begun = writings
  return () => writings > begun || isWriting()
}

function noteTyped({ target }: Event): void {
  if (target !== writtenIn) writings++
  writtenIn = target
  if (visit?.box !== target || !visit) return
  const now = visit
  now.typed = true
  void nextTick(() => now.typed === true && (now.typed = now.box.value))
}

function pressKey(event: KeyboardEvent): void {
  const { key, target } = event
  if (isWordKey(event)) return event.stopImmediatePropagation()
  if (key === 'Enter') endWriting()
  if (!isTypedAnew(target)) return
  // The same value may have been typed once more.
  if (key === 'Enter' && !isTyped(target)) target.select()
}

/**
 * What hands do in every box of the page, by what the box says of itself:
 * - As long as nothing was typed, a click or the key that leads there selects a value that is typed anew, unless the mouse
 *   marks a part of it. From the first key on, clicks place the cursor.
 * - The keys that choose a word amid its letters belong to the input method alone.
 */
export function followHands(): void {
  addEventListener('keydown', pressKey, true)
  addEventListener('focusin', enter, true)
  addEventListener('focusout', leave, true)
  addEventListener('mousedown', press, true)
  addEventListener('click', click, true)
  // Somebody may paste by mouse.
  addEventListener('contextmenu', click, true)
  addEventListener('beforeinput', keepUndoInField, true)
  // After the box: some write their value otherwise as soon as somebody types.
  addEventListener('beforeinput', noteBefore)
  addEventListener('input', noteTyped, true)
  for (const type of ['change', 'focusin']) addEventListener(type, goOn, true)
  giveBackMarked()
  followWords()
}
