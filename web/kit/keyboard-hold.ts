import { isSameWord, isTypedKey } from './typed-keys'

/** The mask over the page. */
let cover: HTMLElement | undefined
/** What had the keyboard, or asked for it, under a mask; the last one gets it first. */
let lenders: HTMLElement[] = []
/** Why the keyboard moves by itself. */
let move: 'lent' | 'finished' | undefined
/** A mask has gone, and no field has the keyboard back: keys that were pressed while the page was busy come first. */
let isOnItsWay = false
/** When a typed key was refused last. */
let refusedAt = -Infinity
/** Who gets the keyboard in place of those that have left the page. */
const heirs = new WeakMap<HTMLElement, () => HTMLElement | null | undefined>()

/** The keyboard moves because a mask comes or goes: its user has neither left a field nor entered one. */
export const isMovedByMask = () => move !== undefined
/** The same, and what is being typed goes on afterwards. */
export const isLent = () => move === 'lent'
/** Whether its user types on there when the mask has gone. */
export const isLender = (box: EventTarget | null) => lenders.some((lender) => lender === box)

/** Who has the keyboard, or gets it back when the mask has gone. */
export const keyboardOwner = (): Element | null =>
  (document.activeElement === document.body && lenders.at(-1)) || document.activeElement

/**
 * Keeps keys, pastes and drops from all that lies under a mask; dialogs that open later lie above it. Without a mask the
 * page is free, and the keyboard goes back to where it was, unless the user has gone on elsewhere.
 */
export function holdKeyboard(mask: HTMLElement | undefined): void {
  cover = mask
  const follow = mask ? addEventListener : removeEventListener
  follow('focusin', takeBack, true)
  follow('mousedown', goElsewhere, true)
  for (const type of ['keydown', 'paste', 'dragover', 'drop']) follow(type, refuse, true)
  // Open lists lie above every mask.
  for (const list of document.querySelectorAll<HTMLElement>('.pop-panel')) list.inert = isCovered(list)
  isOnItsWay = !mask
  if (mask) lend(document.activeElement)
  else followRest()
  returnSoon()
}

/** Whoever types "125" while a mask goes would else find "25" in the field. */
function followRest(): void {
  const end = () => {
    removeEventListener('keydown', refuseRest, true)
    removeEventListener('pointerdown', end, true)
  }
  const refuseRest = (event: KeyboardEvent) => {
    const isLost = isOnItsWay && document.activeElement === document.body
    if (cover || !(isLost || isSameWord(event, refusedAt))) return end()
    if (!isTypedKey(event)) return
    refusedAt = event.timeStamp
    event.stopImmediatePropagation()
    event.preventDefault()
  }
  addEventListener('keydown', refuseRest, true)
  addEventListener('pointerdown', end, true)
}

/** Some fields tell what was typed only when the keyboard leaves them. */
export function finishTyping(page: HTMLElement | null): void {
  const { activeElement } = document
  const isTyped = (field: Element | null) =>
    (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) && page?.contains(field)
  moveKeyboard('finished', () => lenders.filter(isTyped).forEach(tellLeft))
  if (!(activeElement instanceof HTMLElement) || !isTyped(activeElement)) return
  takeFrom(activeElement, 'finished')
  returnSoon()
}

/** For what is about to leave the page: if it has the keyboard, or has lent it to a mask, another element gets it. */
export function handOn(leaving: HTMLElement, heir: () => HTMLElement | null | undefined): void {
  const { activeElement } = document
  if (activeElement instanceof HTMLElement && leaving.contains(activeElement))
    lenders = [...lenders.filter((lender) => lender !== activeElement), activeElement]
  const gone = lenders.filter((lender) => leaving.contains(lender))
  for (const lender of gone) heirs.set(lender, heir)
  if (gone.length) returnSoon()
}

/** Gives the keyboard to what a page shows first, unless something in it has it already or the user is elsewhere. */
export function enterPage(start: HTMLElement): void {
  if (document.activeElement !== document.body || !hasKeyboard(window)) return
  lenders = [start, ...lenders]
  returnSoon()
}

function isCovered(element: Element): boolean {
  if (!cover) return false
  for (let part: Element | null = element; part; part = part.parentElement) {
    if (Number(getComputedStyle(part).zIndex) > Number(cover.style.zIndex)) return false
  }
  return true
}

function lend(element: EventTarget | null): void {
  if (element instanceof HTMLElement && element !== document.body && isCovered(element))
    takeFrom(element, 'lent')
}

/** A phone's keyboard goes away, too. */
function takeFrom(element: HTMLElement, reason: 'lent' | 'finished'): void {
  lenders = [...lenders.filter((lender) => lender !== element), element]
  moveKeyboard(reason, () => {
    element.blur()
    // A window in the background takes the keyboard away without a word.
    if (!document.hasFocus()) tellLeft(element)
  })
}

function tellLeft(element: HTMLElement): void {
  for (const type of ['blur', 'focusout'])
    element.dispatchEvent(new FocusEvent(type, { bubbles: type === 'focusout' }))
}

/** The user has gone on from there, and what was typed counts. */
function endLoans(isLeft: (lender: HTMLElement) => boolean = () => true): void {
  const left = lenders.filter(isLeft)
  lenders = lenders.filter((lender) => !left.includes(lender))
  left.forEach(tellLeft)
}

/** Who has not got the keyboard back, as on a phone, may still go on there, or elsewhere. */
function followNext({ target, defaultPrevented }: Event): void {
  if (cover || defaultPrevented) return
  for (const type of ['focusin', 'mousedown']) removeEventListener(type, followNext)
  lenders = lenders.filter((lender) => lender !== target)
  endLoans()
}

/** One mask often follows the other at once. */
function returnSoon(): void {
  setTimeout(() => {
    if (document.activeElement === document.body && hasKeyboard(window)) giveBack()
    isOnItsWay = false
    // The page itself may have given it back.
    lenders = lenders.filter((lender) => lender !== document.activeElement)
    if (cover || !lenders.length) return
    if (document.activeElement !== document.body) endLoans()
    else for (const type of ['focusin', 'mousedown']) addEventListener(type, followNext)
  })
}

function giveBack(): void {
  const takers = lenders.flatMap((lender) => {
    const taker = lender.isConnected ? lender : heirs.get(lender)?.()
    return taker && !isCovered(taker) ? { lender, taker } : []
  })
  const last = takers.at(-1)
  // On a phone it would bring the keyboard back.
  if (!last || matchMedia('(pointer: coarse)').matches) return
  lenders = lenders.filter((element) => element !== last.lender)
  moveKeyboard('lent', () => last.taker.focus({ preventScroll: true }))
}

function moveKeyboard(reason: 'lent' | 'finished', act: () => void): void {
  move = reason
  act()
  move = undefined
}

/** False when the user has gone on in the page around this one. */
function hasKeyboard({ frameElement }: Window): boolean {
  const around = frameElement?.ownerDocument
  return !around || (around.activeElement === frameElement && hasKeyboard(around.defaultView ?? window))
}

/** Dialogs and scripts may want it for a field meanwhile. */
const takeBack = ({ target }: Event) => lend(target)

/**
 * Whoever clicks a field just as a mask comes types on as if it had been entered: that must not replace what stands in the
 * field before, unless it is the very one that was clicked.
 */
function goElsewhere({ target, clientX, clientY }: MouseEvent): void {
  if (!(target instanceof Element) || !isCovered(target)) return
  const clicked = document.elementsFromPoint(clientX, clientY).find((element) => !cover?.contains(element))
  endLoans((lender) => !lender.contains(clicked ?? null))
}

/** To what a message over the mask offers, such as to wait no longer. */
function enterAbove(): void {
  const buttons = [...document.querySelectorAll('button')]
  const above = buttons.filter((button) => button.offsetHeight > 0 && !isCovered(button))
  above.at(-1)?.focus()
}

/** What no field gets is meant for the whole page: designers save and paste by it, and a dropped file would replace it. */
function refuse(event: Event): void {
  if (!(event.target instanceof Element) || !isCovered(event.target)) return
  event.stopImmediatePropagation()
  if (isTypedKey(event)) refusedAt = event.timeStamp
  // Other keys may still reload the page, say. These would leave it, or save it as a file.
  const key = event instanceof KeyboardEvent ? event.key : ''
  if (!key || /^(tab|s)$/i.test(key)) event.preventDefault()
  if (key === 'Tab') enterAbove()
  if (event instanceof DragEvent && event.dataTransfer) event.dataTransfer.dropEffect = 'none'
}
