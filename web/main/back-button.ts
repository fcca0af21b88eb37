import { isNavigationFailure, NavigationFailureType, type Router } from 'vue-router'

interface BackHandler {
  id: string
  handler: () => void
}

/**
 * Phone layouts open dialogs and drawers as history entries, so that the phone's Back button closes the newest one
 * instead of leaving the page. Everything but `setMobile` does nothing on a desktop.
 */
export class BackButton {
  private mobile = false
  private handlers: BackHandler[] = []
  /** Ids of what is open, newest first. */
  private stack: string[] = []
  /** Off while a dialog that closed by itself takes its history entry away. */
  private run = true
  private listening = false
  private targetMarker = ''
  private currentMarker = ''

  constructor(private readonly router: Router) {}

  setMobile(flag: boolean): void {
    this.mobile = flag
  }

  addListenerAppBack(id: string, handler: () => void): void {
    if (!this.mobile) return
    this.targetMarker = entryMarker()
    this.handlers = [...this.handlers.filter((entry) => entry.id !== id), { id, handler }]
    if (!this.listening) window.addEventListener('popstate', this.onBack)
    this.listening = true
  }

  async changeHistoryState(id: string): Promise<void> {
    if (!this.mobile) return
    this.stack.unshift(id)
    const { path, query, hash } = this.router.currentRoute.value
    await this.router.push({ path, hash, query: { ...query, activeDate: Date.now() } })
    history.replaceState({ ...history.state, target: this.targetMarker, random: Math.random() }, '')
    this.currentMarker = entryMarker()
  }

  /** With false the dialog closed by itself: its history entry goes, its handler does not run. */
  popStack(flag: boolean): void {
    if (!this.mobile) return
    if (!flag && !this.stack.length) return
    this.run = flag
    if (!flag) history.back()
    else if (this.topHandler()) {
      const id = this.stack.shift()
      this.handlers = this.handlers.filter((entry) => entry.id !== id)
    }
  }

  appBack(): void {
    if (this.mobile && entryMarker() === this.currentMarker) history.back()
  }

  /** Does what the Back button would, when it would close something on the page. */
  closeNewest(): boolean {
    if (!this.stack.length) return false
    history.back()
    return true
  }

  emptyBackListener(): void {
    if (!this.mobile) return
    window.removeEventListener('popstate', this.onBack)
    this.listening = false
    this.handlers = []
    this.stack = []
    this.currentMarker = ''
  }

  private readonly onBack = (): void => {
    if (this.run) this.topHandler()?.handler()
    this.popStack(true)
  }

  private topHandler(): BackHandler | undefined {
    return this.handlers.find((entry) => entry.id === this.stack[0])
  }
}

/** What tells one history entry from the next: the router numbers them. */
function entryMarker(): string {
  const state = history.state as { position?: number } | null
  return String(state?.position ?? '')
}

interface Entry {
  /** The entry below is then the copy of a page that had another address. */
  replaced?: boolean
  /** How many entries of the same page lie below. */
  copies?: number
}

const currentEntry = () => (history.state ?? {}) as Entry

/** Whoever presses Back in haste takes several steps before the client hears of the first. */
const wantedCopies = 5

/**
 * On a desktop the browser's Back button never leaves the client. A page that may not be left has the router step
 * forward again, for which its entry must still be there.
 */
export function trapBackButton(router: Router): void {
  const steps = router.options.history
  const pushCopies = () => {
    const { replaced, copies = 0 } = currentEntry()
    for (let copy = replaced ? 0 : copies; copy < wantedCopies; copy++)
      steps.push(steps.location, { copies: copy + 1 })
  }
  let isBack = false
  pushCopies()
  steps.listen(() => (isBack = true))
  router.afterEach((_to, from, failure) => {
    // Another step has overtaken this one.
    if (isNavigationFailure(failure, NavigationFailureType.cancelled)) return
    // The first page replaces nothing.
    if (!failure && (isBack || (from.matched.length && currentEntry().replaced))) pushCopies()
    isBack = false
  })
}
