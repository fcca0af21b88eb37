import { isRef, watch, type Ref } from 'vue'
import { pressEscape } from '@/kit/escape-key'
import { isUserAsked } from '@/kit/mask'
import { bMobile } from './environment'
import { nextTask } from './next-task'
import { isAskedAtBack, phoneAround } from './phone-around'
import { statusControl } from './status-control'

/** The phone app closes its pages by it, also on a tablet that has room for the desktop's layout. */
export const hasBackButton = (): boolean => bMobile() || Boolean(phoneAround())

/** What lets a phone's Back button close one open dialog: an entry in the page's history, unless the phone app asks. */
export interface BackEntry {
  /** Takes the entry out again, because the dialog has closed by itself. */
  remove: () => void
}

type MayClose = () => boolean | Promise<boolean>

declare global {
  interface Window {
    /** What the Back button can close, the newest last. The page that the phone app shows looks here for those inside it. */
    closedByBack?: { onBack(): void }[]
  }
}

// Some modules are also loaded where there is no page.
const open = ((globalThis as unknown as Window).closedByBack ??= [])
let count = 0
/** Browsers walk through their history step by step, and tell only afterwards. */
let lastStep: Promise<unknown> = Promise.resolve()

/** Each Back closes one thing alone, as Escape does: a question that is open lies over all else. */
export function backEntry(close: () => void, mayClose: MayClose = () => true): BackEntry {
  let hasEnded = false
  let entry = addEntry(onBack)
  async function onBack(): Promise<void> {
    const isAsked = isUserAsked()
    const answer = !isAsked && mayClose()
    if (isAsked) pressEscape()
    // The button has taken the entry already, so it comes back when the user stays, or is being asked.
    if (!(await Promise.race([answer, nextTask()])) && !hasEnded) entry = addEntry(onBack)
    if (await answer) close()
  }
  return {
    remove() {
      hasEnded = true
      entry.remove()
    },
  }
}

/** What the phone app asks for at Back, also for the pages inside this one; false when nothing is open. */
export function closeNewest(page: Window = window): boolean {
  for (let place = 0; place < page.length; place++) if (closeNewest(page[place])) return true
  try {
    const newest = page.closedByBack?.pop()
    newest?.onBack()
    return Boolean(newest)
  } catch {
    // A page of another origin.
    return false
  }
}

function addEntry(onBack: () => void): BackEntry {
  const mine = { onBack }
  open.push(mine)
  const leaveHistory = isAskedAtBack() ? undefined : enterHistory()
  return {
    remove() {
      if (!open.includes(mine)) return
      open.splice(open.indexOf(mine), 1)
      leaveHistory?.()
    },
  }
}

function enterHistory(): () => void {
  const control = statusControl()
  const id = `dialog_${++count}`
  const page = pagePath()
  enqueue(async () => {
    await control.changeHistoryState(id)
    // The newest one closes, whichever the entry was made for: one below it may have closed first.
    control.addListenerAppBack(id, () => open.pop()?.onBack())
  })
  return () =>
    enqueue(async () => {
      // It went with its page, and a step back would lead there again.
      if (pagePath() !== page) return
      const done = stepDone()
      control.popStack(false)
      await done
    })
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
