import type { Component } from 'vue'
import type { Emitter } from '@shell/lib/events'

/** One line of the page table. */
export interface PageEntry {
  title: string
  component: () => Promise<{ default: Component }>
  /** The phone's back key leaves the app instead of the page. */
  backQuits?: boolean
  /** Pulling the page down loads it again: see `onPullDown`. */
  pull?: boolean
  /** A tab whose entries open beside it where there is room: see `openEntry`. */
  isList?: boolean
  /** The icon of the button at the right of the title bar: see `onButton`. */
  button?: { icon: string; label: string }
}

export interface TabEntry {
  path: string
  label: string
  icon: string
  activeIcon: string
}

export type Query = Record<string, string>

/** What happens to a page from outside. Handlers may return a promise; those of "back" refuse with false. */
export type PageEvent = 'pullDown' | 'reachEnd' | 'tabTap' | 'button' | 'back' | 'leave'

export interface OpenPage {
  readonly id: number
  readonly path: string
  readonly entry: PageEntry
  readonly query: Query
  title: string
  isRefreshing: boolean
  /** A dot at the button in the title bar. */
  hasMark: boolean
  /** What the user can do without a connection, or has to do afterwards. */
  offlineNote: string
  /** Its list has failed, and loads again by itself. */
  goesOn: boolean
  /** Between this page and the one that opened it. */
  readonly channel: Emitter
  readonly handlers: Record<PageEvent, (() => unknown)[]>
  /** Runs once, as soon as the page is drawn and has said `usePage()`. */
  opened?: (channel: Emitter) => void
}

export interface OpenOptions {
  /** Numbers arrive as text; nothing has to be percent-encoded. */
  query?: Record<string, string | number | undefined>
  /** What the opened page may emit on its channel. */
  on?: Record<string, (payload?: unknown) => void>
  /** Hands the channel over as soon as the opened page listens. */
  opened?: (channel: Emitter) => void
}
