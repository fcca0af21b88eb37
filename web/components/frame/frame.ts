import type { FoundFunction, MenuNode } from '@common/wire/frame'
import type { FrameHost, TabEntry } from '@/lib/frame-host'
import type { Company } from '@common/wire/account'
import type { Script } from '@/lib/scripts/compile'
import type { LoginInfo } from '@/lib/login-info'
import type { Dialogs } from '@/components/dialogs/dialogs'
import type { FrameOptions } from './options'

/**
 * The main frame is a plain reactive object, as form hosts are: pages inside its tabs reach it as `framehost` and
 * `activehost`, its scripts run as it, and its views draw it.
 */
export interface Frame extends FrameHost, Start, Tabs, Navigation, Commands, Watch, Dialogs {
  /** Menus find the frame around them by this. */
  boot: '1'
  theme: string
  options: FrameOptions
  loginInfo: Partial<LoginInfo> & { version?: string }
  /** The company's style sheet for configured frames. */
  formcss1?: string
  /** The scripts of a configured frame: they run when it stands, and after a sign-out. */
  onload?: Script
  userExit?: Script
}

/** One feature, one file: its state and operations. Features reach the others through the frame. */
export type FrameFeature<Members> = (frame: Frame) => Members

export interface Start {
  /** Functions that still wait to be opened at the start. */
  startfun: TabEntry[]
  /** Why the frame could not start; the user may try again. */
  startFault: string
  /** The window's title while no form lies over the frame. */
  title: string
  /** Runs when the frame is shown and ends when it stands. */
  start(): Promise<void>
  /** Asks for the menu again when the server says that something about the user or the company's files is new. */
  followMenu(userstamp?: string): Promise<void>
  /** Ends timers and listeners when the frame goes. */
  leave(): void
}

/** A tab that was closed and opened again is another one with the same code: what comes late asks for the tab itself. */
export interface Tab extends MenuNode {
  cname: string
  /** The address as the inline frame takes it. */
  cpage: string
  closeable: boolean
  newwin: boolean
  /** A new value builds the inline frame afresh. */
  key: number
}

export interface Tabs {
  tabs: Tab[]
  /** Code of the active tab. */
  tabname: string
  /** Codes of the tabs shown last, oldest first, at most 5. */
  pagearray: string[]
  /** Whether a tab's page is loading, which keeps other functions from opening. */
  isloading: boolean
  /** The tab that loads. */
  loading: Tab | undefined
  contextMenuVisible: boolean
  /** "tab-" and the code of the tab that was right-clicked. */
  curtabcode: string
  showTabMenu(tabId: string): void
  hideTabMenu(): void
  addTabExt(page: string, name: string, code: string): void
  activate(code: string): void
  /** Told by the inline frame of a tab whenever a page in it has loaded. */
  pageLoaded(tab: Tab): void
  closeTabs(which: 'all' | 'left' | 'right' | 'others', code: string): Promise<void>
  /** Loads the active tab's page again. */
  refresh(): Promise<void>
  /** Asks once when a tab, or one of these, holds unsaved data; true when the pages may go. */
  mayDrop(codes?: string[]): Promise<boolean>
  /** Whether any tab, or a dialog of the frame, holds unsaved data. */
  holdsUnsaved(): boolean
}

export interface Navigation {
  /** The whole function menu, the group of frequent functions first. */
  menu: MenuNode[]
  navmenu: MenuNode[]
  menuitems: MenuNode[]
  menucode: string
  navTitle: string
  menucount: number
  navigatetype: 'lock' | 'pop'
  /** The pop-over with the function navigation is shown. */
  navigationOpen: boolean
  leftWidth: string
  /** The side menu's edge is being dragged. */
  resizing: boolean
  isCollapse: boolean
  /** On a phone the menu lies over the page. */
  drawerOpen: boolean
  theme: string
  /** Reads what the browser remembers of the user's choices. */
  readChoices(): void
  setThem(theme: string): void
  /** Takes the menu as the server sent it and chooses the side menu's entries. */
  takeMenu(entries: MenuNode[], frequent: MenuNode[]): void
  openSubMenu(module: MenuNode): void
  openSubMenu1(module: MenuNode): void
  openNav(): void
  foldMenu(): void
  showDrawer(open: boolean): void
  showNavigation(open: boolean): void
  setAsideWidth(phase: 'move' | 'end' | 'givenup', width: string): void
}

export interface Commands {
  displaySize: string
  mycorp: Company[]
  found: FoundFunction[]
  toHome(): void
  setSize(size: string): Promise<void>
  loadCompanies(): Promise<void>
  saveMyCorp(code: string): Promise<void>
  /** Tells whether the functions found are the answer to this text. */
  funSearch(text: string): Promise<boolean>
  openMenu(value: string): void
  /** "exit" signs out, "1" opens the profile, "2" the password page. */
  doExit(command: string): Promise<void>
  toLogin(): void
}

export interface Watch {
  logincheckflag: number
  timeflag: number
  msgcount: number
  reloginVisible: boolean
  errMsg: string
  chatVisible: boolean
  /** The sign-in form lies over the frame, because a tab holds unsaved data. */
  signInVisible: boolean
  /** The server can't be reached at the moment. */
  offline: boolean
  /** Asks for the session now, instead of when its time comes. */
  checkSession(): void
  startTimer(): void
  clearTimer(): void
  getWebMsg(): Promise<void>
  hearNews(): void
  setMsgHidden(ids: string): void
  reLogin(): Promise<void>
  showMsg(): void
  openChat(): void
}
