import type { RouteRecordRaw } from 'vue-router'
import { loadLate } from '@/lib/lazy-view'
import { pages, type PageLoader } from './pages'

/** Shown in the main area of the mail client. */
const mailPages = 'pshow mailwrite mysent mydraft mydel myrec mailset mailtemp sendinfo'

/** Shown inside a control of the type "router" that stands on the form or portal page. */
const nestedPages = 'scshow show pshow'

/** Paths in order, each with the names of its child pages. A name is given only where it differs from the path. */
const paths: { path: string; name?: string; children?: string; title?: string }[] = [
  { path: '/help' },
  { path: '/buflow1' },
  { path: '/buflow' },
  { path: '/entity' },
  { path: '/srvrule' },
  { path: '/wxlogin' },
  { path: '/map', name: 'zolvamap' },
  { path: '/mainformset' },
  { path: '/main' },
  { path: '/app' },
  { path: '/codeaudit' },
  { path: '/usertmp' },
  { path: '/usertmpshow' },
  { path: '/pan' },
  { path: '/mailwrite' },
  { path: '/mailbox', children: mailPages },
  { path: '/welcome' },
  { path: '/pwd' },
  { path: '/css' },
  { path: '/etl' },
  { path: '/taskflow' },
  { path: '/err' },
  { path: '/workflow' },
  { path: '/scdesign' },
  { path: '/scshow' },
  { path: '/show', children: nestedPages },
  { path: '/menu' },
  { path: '/menu1' },
  { path: '/mywork' },
  { path: '/loginform' },
  { path: '/partdesign' },
  { path: '/partshow' },
  { path: '/pdesign' },
  { path: '/ddcode' },
  { path: '/pshow', children: nestedPages },
  { path: '/index' },
  { path: '/login', title: '登录窗口' },
  { path: '/show', name: 'test' },
  { path: '/pop' },
  { path: '/settings' },
  { path: '/index1', name: '/index1' },
  { path: '/formdesign', name: '/formdesign' },
  { path: '/designs' },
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

export const routes: RouteRecordRaw[] = paths.map(({ path, name = path.slice(1), children = '', title }) => ({
  path,
  ...(navigableNames.includes(name) && { name }),
  meta: { name, title },
  component: pageAt(path),
  children: children
    .split(' ')
    .filter(Boolean)
    .map((child) => ({ path: child, meta: { name: child }, component: pageAt('/' + child) })),
}))
