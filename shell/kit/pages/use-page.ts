import {
  computed,
  inject,
  onMounted,
  ref,
  watch,
  watchEffect,
  type ComputedRef,
  type InjectionKey,
} from 'vue'
import { device } from '@shell/device'
import type { Emitter } from '@shell/lib/events'
import type { Loss } from '../losses'
import { close, isInUse } from './stack'
import type { OpenPage, PageEvent, Query } from './types'

export const pageKey: InjectionKey<OpenPage> = Symbol('page')

/** A page's own side of the stack, for its setup. Handlers end with the page. */
export interface Page {
  path: string
  query: Query
  channel: Emitter
  /** On top, or in use beside it, with the app in the foreground. */
  isShown: ComputedRef<boolean>
  setTitle(title: string): void
  /** Puts a dot at the button in the title bar while the function says so. */
  markButton(isMarked: () => boolean): void
  /** What the note about a lost connection says here. Only a list that has failed promises by itself to go on. */
  noteOffline(text: () => string): void
  /** Closes this page without asking, whatever lies on top. */
  close(): void
  /** Runs once the page is drawn, and whenever it comes back into view. */
  onShow(work: () => unknown): void
  /** Covered, or in the background. A page that closes is unmounted instead. */
  onHide(work: () => unknown): void
  /** The indicator stays until the promise of `work` ends. */
  onPullDown(work: () => unknown): void
  onReachEnd(work: () => unknown): void
  /** The tap that leads to this tab counts too. */
  onTabTap(work: () => unknown): void
  /** The button in the title bar. */
  onButton(work: () => unknown): void
  /** The back key and the arrow: false, or a promise of it, keeps the page open. */
  onBack(mayClose: () => boolean | Promise<boolean>): void
  /**
   * Asked after `onBack`, and before a notice leads elsewhere: tells what would be lost, about which the user is asked
   * once for all pages. False keeps the page.
   */
  onLeave(losses: () => Loss[] | false | Promise<Loss[]>): void
}

const isForeground = ref(device.phone.isForeground())
device.phone.onForegroundChange((isThere) => (isForeground.value = isThere))

export function usePage(): Page {
  const page = inject(pageKey)
  if (!page) throw new Error('Only pages of the page table have a page')
  const isShown = computed(() => isInUse(page) && isForeground.value)
  // Whoever opened the page may speak now, once.
  onMounted(() => {
    const { opened } = page
    page.opened = undefined
    opened?.(page.channel)
  })
  const on = (event: PageEvent) => (work: () => unknown) => void page.handlers[event].push(work)
  return {
    path: page.path,
    query: page.query,
    channel: page.channel,
    isShown,
    setTitle: (title) => (page.title = title),
    markButton: (isMarked) => watchEffect(() => (page.hasMark = isMarked())),
    noteOffline: (text) => watchEffect(() => (page.offlineNote = text())),
    close: () => close(page),
    onShow(work) {
      onMounted(() => watch(isShown, (isIt) => isIt && work(), { immediate: true, flush: 'post' }))
    },
    onHide(work) {
      watch(isShown, (isIt) => isIt || work(), { flush: 'post' })
    },
    onPullDown: on('pullDown'),
    onReachEnd: on('reachEnd'),
    onTabTap: on('tabTap'),
    onButton: on('button'),
    onBack: on('back'),
    onLeave: on('leave'),
  }
}
