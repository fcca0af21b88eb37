import { open } from '@shell/kit/pages'
import { accepted, baseurl, postasync } from '@shell/lib/server'
import { stored } from '@shell/lib/storage'

/** A group of functions, a function, or a function's own sub-function. */
export interface MenuEntry {
  id: string
  text: string
  /** Of the page that it opens; empty for none. */
  url?: string
  imgurl?: string
  children?: MenuEntry[]
}

interface Menu {
  groups: MenuEntry[]
  /** Servers that don't tell may have it. */
  hasCheckIn: boolean
}

export async function loadMenu(): Promise<Menu> {
  const reply = await postasync('getappmenulist', { userid: stored('usercode') })
  const { result: groups = [], result1 } = accepted(reply)
  return { groups, hasCheckIn: true, ...result1 }
}

/** The address of an icon. Paths of this server begin with "/". */
export const getUrl = (path = ''): string =>
  path.length >= 4 && !/^http/i.test(path) ? baseurl() + path.slice(1) : path

export const bannerUrl = (path: string): string =>
  baseurl() + (path.includes('../') ? path.replace('../', '') : 'images/banner.png')

export function getMenuItem(groups: MenuEntry[], id: string): MenuEntry | undefined {
  return groups.flatMap(({ children = [] }) => children).find((entry) => String(entry.id) === id)
}

export function openPage({ text, url }: MenuEntry): void {
  if (url) open('pages/index/webshow', { query: { title: text, path: url } })
}
