import type { TabEntry } from '@/lib/frame-host'
import type { FrameConfig } from './config'

/** Where the standard frame and a configured one differ. Everything else is the same code. */
export interface FrameOptions {
  /** The stored look and switches of a configured frame; the standard frame has none. */
  config?: FrameConfig
  /** The designer's preview: nothing reaches the server and no command does anything. */
  design: boolean

  themeKey: 'zolva_theme' | 'zolva_theme_user'
  /** The theme while the user has chosen none. */
  firstTheme(): string

  /** Sent with the menu request when the frame says whether work items are hidden. */
  hidedb?: '0' | '1'
  /** Whether the server's main-window script runs at the start. */
  runsServerScript: boolean
  pageTitle(usercorp: string): string

  home(): TabEntry | undefined
  navigationTab(): TabEntry
  /** Whether the navigation tab is drawn by the frame itself instead of an inline frame. */
  ownNavigation: boolean
  opensEmptyPages: boolean
  /** Whether a refresh goes back to the tab's first page. */
  refreshesFirstPage: boolean
  /** Whether unsaved forms are asked about even when they opted out of the question. */
  asksAlways: boolean

  /** More messages than this at once become one summary. */
  messagesAtOnce: number
  asksChatCount: boolean

  passwordPage(): string
  /** Store keys that signing out clears. */
  clearedKeys: readonly string[]
  /** A route or a page address; without it the frame stays and says so. */
  signInPage(): string
}
