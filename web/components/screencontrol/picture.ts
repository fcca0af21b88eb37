import { safeUrl } from '@common/safe-url'
import { baseUrl } from '@/lib/server'
import { textOf } from '@/lib/format/text'

const ownFolders = /icon\/|partbg\/|parthead\//

/** The address of a screen's picture: one of ours, one of the company's, or a whole address. */
export function screenPicture(value: unknown): string {
  const name = textOf(value).trim()
  if (!name || /^data:image\//i.test(name)) return name
  if (/^(https?:)?\/\//i.test(name)) return safeUrl(name)
  return ownFolders.test(name) ? ownPicture(name) : fileBelow('zolva/assets/img/', name)
}

/** One of the pictures that the client brings for screens. */
export const ownPicture = (name: string): string => fileBelow('zolva/img/screenimg/', name)

/** Names may hold blanks, and nothing in them is a command of the address. */
const fileBelow = (folder: string, name: string) =>
  baseUrl() + folder + name.replace(/^\/+/, '').split('/').map(encodeURIComponent).join('/')
