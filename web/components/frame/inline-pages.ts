import { nextTick, shallowRef, watch, type Ref } from 'vue'
import { frameAddress } from '@/lib/page/inline-frame'
import { handAddress } from '@/lib/page/standby'
import type { Frame, Tab } from './frame'
import { isOwnNavigation } from './tabs'

/** The body of a tab or, without one, the spare: a page that stands by for the next tab. */
export interface InlinePage {
  id: number
  tab?: Tab
}

/** Milliseconds that a new tab has to itself before the next spare loads beside it. */
const headStart = 600

/**
 * The pages of a frame in the order in which they were made, since an inline frame that moves would start again.
 * Loading the client is half of the wait for a new tab, so that is done ahead.
 */
export function inlinePages(
  frame: Frame,
  sparePage: () => Window | null | undefined,
): Readonly<Ref<InlinePage[]>> {
  const pages = shallowRef<InlinePage[]>([])
  let count = 0

  function pageFor(tab: Tab): InlinePage {
    if (isOwnNavigation(frame, tab.ccode)) return { id: ++count, tab }
    const spare = pages.value.find((page) => !page.tab)
    const start = spare && handAddress(sparePage(), frameAddress(tab.cpage))
    // One that is not ready by now may never be.
    pages.value = pages.value.filter((page) => page !== spare)
    if (!start) return { id: ++count, tab }
    void nextTick(start).finally(() => frame.pageLoaded(tab))
    return { id: spare.id, tab }
  }

  watch(
    () => [...frame.tabs],
    (tabs) => {
      const shown = tabs.map((tab) => pages.value.find((page) => page.tab === tab) ?? pageFor(tab))
      pages.value = [...shown, ...pages.value.filter(({ tab }) => !tab)].sort((a, b) => a.id - b.id)
    },
    { immediate: true },
  )

  const isAtWork = () => Boolean(frame.loginInfo.loginCode) && !frame.options.design
  watch(
    () => isAtWork() && !frame.isloading && pages.value.every(({ tab }) => tab),
    (wantsSpare, _before, onCleanup) => {
      if (!wantsSpare) return
      const timer = setTimeout(() => (pages.value = [...pages.value, { id: ++count }]), headStart)
      onCleanup(() => clearTimeout(timer))
    },
    { immediate: true },
  )

  return pages
}
