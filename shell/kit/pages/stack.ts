import { computed, markRaw, reactive, ref, shallowReactive } from 'vue'
import { device } from '@shell/device'
import { Emitter } from '@shell/lib/events'
import { mayLose, type Loss } from '../losses'
import { followHistory } from './history'
import type { OpenOptions, OpenPage, PageEntry, PageEvent, Query, TabEntry } from './types'

let table: Record<string, PageEntry> = {}
let count = 0
/** A second tap on the same row within this time opens nothing. */
const doubleTap = 600
let lastOpened = { address: '', at: 0 }

export const tabs = shallowReactive<TabEntry[]>([])
/** Every living page: the tabs' pages first, then what was opened on top, in this order. */
export const pages = shallowReactive<OpenPage[]>([])
/** The path of the tab at the bottom of the stack; empty while there is none, as before the sign-in. */
export const currentTab = ref('')
export const badges = reactive<Record<string, string>>({})

export const isTab = (path: string): boolean => tabs.some((tab) => tab.path === path)

/** What Back runs through, lowest first. The other tabs' pages wait beside it. */
export const stack = computed(() => pages.filter(({ path }) => !isTab(path) || path === currentTab.value))
export const topPage = computed(() => stack.value.at(-1))

const roomForTwo = matchMedia('(min-width: 900px)')
const hasRoomForTwo = ref(roomForTwo.matches)
roomForTwo.addEventListener('change', ({ matches }) => (hasRoomForTwo.value = matches))

/** The tab's page is a list that stays in use at the left, with what was opened from it at the right. */
export const isSplit = computed(
  () => hasRoomForTwo.value && Boolean(currentTab.value && table[currentTab.value]?.isList),
)
/** Not covered by another page. */
export const isInUse = (page: OpenPage): boolean =>
  page === topPage.value || (isSplit.value && page.path === currentTab.value)

const history = followHistory(
  () => stack.value.length,
  () => void pressBack(),
)

export function startPages(pageTable: Record<string, PageEntry>, tabTable: TabEntry[], first: string): void {
  table = pageTable
  tabs.push(...tabTable)
  restart(first)
}

/** Opens a page on top. Its path may be relative to the page on top and may hold a query. */
export function open(address: string, { query, on = {}, opened }: OpenOptions = {}): void {
  const target = resolve(address, query)
  if (isTab(target.path)) return switchTab(target.path)
  const key = JSON.stringify(target)
  const now = performance.now()
  if (key === lastOpened.address && now - lastOpened.at < doubleTap) return
  lastOpened = { address: key, at: now }
  const page = create(target.path, target.query)
  for (const [name, handler] of Object.entries(on)) page.channel.on(name, handler)
  page.opened = opened
  pages.push(page)
  history.align()
}

/**
 * Opens an entry of the list that is the tab's page. Beside the list it takes the place of the one before, unless there
 * is something that the user wants to keep there: then the answer is false.
 */
export async function openEntry(address: string, options?: OpenOptions): Promise<boolean> {
  const { path, query } = resolve(address, options?.query)
  const shown = stack.value[1]
  if (shown?.path === path && JSON.stringify(shown.query) === JSON.stringify(query)) return true
  if (shown && !(await mayLeave())) return false
  for (const page of stack.value.slice(1)) remove(page)
  open(address, options)
  return true
}

/** Puts a page in the place of the one on top. */
export function replace(address: string): void {
  const target = resolve(address)
  const top = topPage.value
  if (top) remove(top)
  if (top?.path === currentTab.value) currentTab.value = ''
  pages.push(create(target.path, target.query))
  history.align()
}

/** Closes what lies on top, without asking. The lowest page stays. */
export function back(steps = 1): void {
  for (const page of stack.value.slice(1).slice(-steps)) remove(page)
  history.align()
}

/** Closes this page, wherever it lies. */
export function close(page: OpenPage): void {
  if (stack.value.length > 1) remove(page)
  history.align()
}

/** Closes all pages that are no tabs. A tab's page is made at its first visit and keeps its place from then on. */
export function switchTab(address: string): void {
  const { path } = resolve(address)
  for (const page of pages.filter((each) => !isTab(each.path))) remove(page)
  currentTab.value = path
  if (!pages.some((page) => page.path === path)) pages.push(create(path, {}))
  history.align()
}

/** A tap on the tab bar. The tapped page hears of it, also when it is the one that is shown. */
export async function tapTab(path: string): Promise<void> {
  // Beside a list there may be something unsaved.
  if (stack.value.length > 1 && !(await mayLeave())) return
  const isNew = !pages.some((page) => page.path === path)
  switchTab(path)
  const page = topPage.value
  if (!page) return
  const hear = () => void tell(page, 'tabTap')
  if (isNew) page.opened = hear
  else hear()
}

/** Ends every page, those of the tabs too, and their badges: after a sign-out nothing of the user is left. */
export function restart(address: string): void {
  const { path, query } = resolve(address)
  pages.splice(0)
  currentTab.value = ''
  for (const tab of Object.keys(badges)) delete badges[tab]
  if (isTab(path)) return switchTab(path)
  pages.push(create(path, query))
  history.align()
}

export const isOpen = (path: string): boolean => stack.value.some((page) => page.path === path)

/** An empty text removes the badge. */
export function setBadge(tabPath: string, text: string): void {
  if (text) badges[tabPath] = text
  else delete badges[tabPath]
}

/** The phone's back key and the arrow in the title bar. A page may ask first, or close something of its own. */
export async function pressBack(page = topPage.value): Promise<void> {
  if (!page || (await tell(page, 'back')).includes(false) || !(await mayClose([page]))) return
  // A second tap on the arrow comes while its page slides away.
  if (!pages.includes(page)) return
  if (!page.entry.backQuits) return close(page)
  device.phone.quit()
  history.leave()
}

let question: Promise<boolean> | undefined

/** Whether all pages on top of the tab may be closed. Who asks while the user is being asked gets the same answer. */
export const mayLeave = (): Promise<boolean> =>
  (question ??= mayClose(stack.value).finally(() => (question = undefined)))

const mayClose = (closing: OpenPage[]): Promise<boolean> => mayLose(() => lossesOf(closing))

/** Whether the open pages hold something that would be lost without them. */
export const holdWork = async (): Promise<boolean> => (await lossesOf(stack.value))?.length !== 0

/** Nothing when one of the pages has to stay. */
async function lossesOf(closing: OpenPage[]): Promise<Loss[] | undefined> {
  const found = (await Promise.all(closing.map((page) => tell(page, 'leave')))).flat() as (Loss[] | false)[]
  return found.includes(false) ? undefined : (found as Loss[][]).flat()
}

export const tell = (page: OpenPage, event: PageEvent): Promise<unknown[]> =>
  Promise.all(page.handlers[event].map((handler) => handler()))

function create(path: string, query: Query): OpenPage {
  const entry = table[path]
  if (!entry) throw new Error(`There is no page ${path}`)
  return shallowReactive({
    id: ++count,
    path,
    entry,
    query,
    title: entry.title,
    isRefreshing: false,
    hasMark: false,
    offlineNote: '',
    goesOn: false,
    channel: markRaw(new Emitter()),
    handlers: { pullDown: [], reachEnd: [], tabTap: [], button: [], back: [], leave: [] },
  })
}

function remove(page: OpenPage): void {
  const at = pages.indexOf(page)
  if (at >= 0) pages.splice(at, 1)
}

function resolve(address: string, query: OpenOptions['query'] = {}): { path: string; query: Query } {
  const above = address.startsWith('pages/') ? '' : (topPage.value?.path ?? '')
  const { pathname, searchParams } = new URL(address, `http://app/${above}`)
  const given = Object.entries(query).flatMap(([key, value]) =>
    value === undefined ? [] : [[key, String(value)]],
  )
  return {
    path: pathname.slice(1),
    query: { ...Object.fromEntries(searchParams), ...(Object.fromEntries(given) as Query) },
  }
}
