import { statusControl } from '../../lib/status-control'

/** What lets a phone's Back button close one open dialog: an entry in the page's history. */
export interface BackEntry {
  /** Takes the entry out again, because the dialog has closed by itself. */
  remove(): void
}

let count = 0
/** Browsers walk through their history step by step, and tell only afterwards. */
let lastStep: Promise<unknown> = Promise.resolve()

export function backEntry(onBack: () => void): BackEntry {
  const control = statusControl()
  const id = `dialog_${++count}`
  inTurn(async () => {
    await control.changeHistoryState(id)
    control.addListenerAppBack(id, onBack)
  })
  return {
    remove: () =>
      inTurn(() => {
        const done = stepDone()
        control.popStack(false)
        return done
      }),
  }
}

function inTurn(step: () => Promise<void>): void {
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
