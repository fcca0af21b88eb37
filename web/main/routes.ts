import type { RouteRecordRaw } from 'vue-router'
import type { ClientPage } from '@common/client-pages'
import { loadLate } from '@/lib/lazy-view'
import { pages, type PageLoader } from './pages'

/** Shown in the main area of the mail client alone. */
const mailPages = 'mysent mydraft mydel myrec mailset mailtemp sendinfo'

/** Shown inside a control of the type "router" that stands on the form or portal page. */
const nestedPages = 'scshow show pshow'

interface RouteSettings {
  /** Where it differs from the path. */
  name?: string
  title?: string
  /** The names of its child pages. */
  children?: string
}

/** What some routes have beside their page. */
const settings: Record<string, RouteSettings> = {
  '/map': { name: 'zolvamap' },
  '/mailbox': { children: `pshow mailwrite ${mailPages}` },
  '/show': { children: nestedPages },
  '/pshow': { children: nestedPages },
  '/login': { title: '登录窗口' },
  '/index1': { name: '/index1' },
  '/formdesign': { name: '/formdesign' },
} satisfies Partial<Record<`/${ClientPage}`, RouteSettings>>

const isAlone = (path: string) => !mailPages.split(' ').includes(path.slice(1))

/** Each page has a route. Of two with the same path, the first one is found by it. */
const allRoutes: (RouteSettings & { path: string })[] = [
  ...Object.keys(pages)
    .filter(isAlone)
    .map((path) => ({ path, ...settings[path] })),
  { path: '/show', name: 'test' },
]

/** The router needs unique names, and only these two are navigated to by name; `meta` keeps the others. */
const navigableNames = ['err', 'test']

const preloaded = new Map<string, ReturnType<PageLoader>>()

/** Importing a page again would take a turn of the browser, and its first requests would wait for a paint. */
export async function preloadPage(path: string): Promise<void> {
  const page = pageAt(path)()
  preloaded.set(path, page)
  await page
}

function pageAt(path: string): PageLoader {
  const load = pages[path]
  if (!load) throw new Error(`${path} has no page`)
  return () => preloaded.get(path) ?? loadLate(load)
}

export const routes: RouteRecordRaw[] = allRoutes.map(
  ({ path, name = path.slice(1), children = '', title }) => ({
    path,
    ...(navigableNames.includes(name) && { name }),
    meta: { name, title },
    component: pageAt(path),
    children: children
      .split(' ')
      .filter(Boolean)
      .map((child) => ({ path: child, meta: { name: child }, component: pageAt('/' + child) })),
  }),
)
