/** Vant's popups, sheets and dialogs, and views over the whole app. One that is already fading away has had its turn. */
const popups = '.van-popup:not(.van-toast, .van-notify, [class*="-leave-active"]), [data-overlay]'

const openPopups = (): HTMLElement[] =>
  [...document.querySelectorAll<HTMLElement>(popups)].filter((popup) => {
    const { display, visibility } = getComputedStyle(popup)
    return display !== 'none' && visibility !== 'hidden'
  })

/** Popups close themselves when the user goes back (`close-on-popstate`), and then the page stays. */
export const hasOpenPopup = (): boolean => openPopups().length > 0

const focus = (element: Element | null) => (element as HTMLElement | null)?.focus({ preventScroll: true })

/**
 * Whoever uses the keyboard or a screen reader is led into each popup that opens, can't leave it for the page behind,
 * closes it with Escape, and goes on where they were.
 */
export function leadIntoPopups(): void {
  const app = document.getElementById('app')
  /** The newest last, each with what had the focus before. */
  let open: { popup: HTMLElement; before: Element | null }[] = []

  function follow(): void {
    const found = openPopups()
    const closed = open.filter(({ popup }) => !found.includes(popup))
    const opened = found.filter((popup) => !open.some((each) => each.popup === popup))
    if (!closed.length && !opened.length) return
    const { activeElement } = document
    open = open.filter((each) => !closed.includes(each))
    open.push(...opened.map((popup) => ({ popup, before: closed[0]?.before ?? activeElement })))
    if (app) app.inert = open.some(({ popup }) => !app.contains(popup))

    const newest = opened.at(-1)
    if (newest) {
      // A view over the app takes no focus by itself.
      if (newest.tabIndex < 0) newest.tabIndex = -1
      focus(newest)
    } else if (!app?.contains(activeElement) || closed.some(({ popup }) => popup.contains(activeElement))) {
      focus(closed[0]?.before ?? null)
    }
  }
  new MutationObserver(follow).observe(document.body, {
    subtree: true,
    childList: true,
    attributeFilter: ['class', 'style'],
  })

  addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Escape' || !hasOpenPopup()) return
      event.preventDefault()
      event.stopPropagation()
      // What they hear when the user goes back. The history itself may hold entries of an embedded page on top.
      dispatchEvent(new PopStateEvent('popstate', { state: history.state as unknown }))
    },
    true,
  )
}
