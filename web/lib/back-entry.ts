import { isRef, watch, type Ref } from 'vue'
import { pressEscape } from '@/kit/escape-key'
import { isUserAsked } from '@/kit/mask'
import { bMobile } from './environment'
import { nextTask } from './next-task'
import { phoneAround } from './phone-around'
import { statusControl } from './status-control'

/** The phone app closes its pages by it, also on a tablet that has room for the desktop's layout. */
export const hasBackButton = (): boolean => bMobile() || Boolean(phoneAround())

/** What lets a phone's Back button close one open dialog: an entry in the page's history. */
export interface BackEntry {
  /** Takes the entry out again, because the dialog has closed by itself. */
  remove: () => void
}

type MayClose = () => boolean | Promise<boolean>

/** What the Back button can close, the newest last. */
const open: { onBack(): void }[] = []
let count = 0
/** Browsers walk through their history step by step, and tell only afterwards. */
let lastStep: Promise<unknown> = Promise.resolve()

/** Each Back closes one thing alone, as Escape does: a question that is open lies over all else. */
export function backEntry(close: () => void, mayClose: MayClose = () => true): BackEntry {
  let hasEnded = false
  let entry = historyEntry(onBack)
  async function onBack(): Promise<void> {
    const isAsked = isUserAsked()
    const answer = !isAsked && mayClose()
    if (isAsked) pressEscape()
    // The button has taken the entry already, so it comes back when the user stays, or is being asked.
    if (!(await Promise.race([answer, nextTask()])) && !hasEnded) entry = historyEntry(onBack)
    if (await answer) close()
  }
  return {
    remove() {
      hasEnded = true
      entry.remove()
    },
  }
}

function historyEntry(onBack: () => void): BackEntry {
  const control = statusControl()
  const id = `dialog_${++count}`
  const mine = { onBack }
  const page = pagePath()
  open.push(mine)
  enqueue(async () => {
    await control.changeHistoryState(id)
    // The newest one closes, whichever the entry was made for: one below it may have closed first.
    control.addListenerAppBack(id, () => open.pop()?.onBack())
  })
  return {
    remove() {
      if (!open.includes(mine)) return
      open.splice(open.indexOf(mine), 1)
      enqueue(async () => {
        // It went with its page, and a step back would lead there again.
        if (pagePath() !== page) return
        const done = stepDone()
        control.popStack(false)
        await done
      })
    },
  }
}

/**
 * Has a phone's Back button close what a component lays over the page, instead of what lies below it. It takes the
 * flag that says whether that is open, or what closes a component that is only there while it is.
 */
export function useBackButton(overlay: Ref<boolean> | (() => void), mayClose?: MayClose): void {
  const close = isRef(overlay) ? () => void (overlay.value = false) : overlay
  watch(
    () => !isRef(overlay) || overlay.value,
    (isShown, _before, onEnd) => {
      if (!isShown || !hasBackButton()) return
      const entry = backEntry(close, mayClose)
      onEnd(() => entry.remove())
    },
    { immediate: true },
  )
}

const pagePath = () => location.hash.split('?')[0]

function enqueue(step: () => Promise<void>): void {
  lastStep = lastStep.then(step).catch(console.error)
}

/** A desktop page has no entry to take out and tells nothing. */
function stepDone(): Promise<void> {
  return new Promise((done) => {
    const wait = setTimeout(done, 300)
    const told = () => {
      clearTimeout(wait)
      setTimeout(done)
    }
    addEventListener('popstate', told, { once: true })
  })
}
