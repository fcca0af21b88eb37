/*
 * Lets the app handle files by path, where a path is a blob address from `pathOf` whose name is
 * remembered beside it. Uploading, encoding and keeping all fetch that address again, so they work
 * only until `release` is called. Kept files go to the byte store under a prefixed name and come
 * back with a fresh path.
 */
import type { Files } from '../types'
import { readFile, removeFile, writeFile } from './byte-store'
import { send } from './net'

/** Bytes and no `Blob`, which a private window of Safari doesn't store. An earlier version kept a `File`. */
interface Kept {
  name: string
  type: string
  bytes: ArrayBuffer
}

/** Names of the files behind the blob addresses that serve as their paths. */
const names = new Map<string, string>()

/**
 * The address keeps the blob in memory until it is revoked, so whoever takes a path should release
 * it after use.
 */
export function pathOf(file: Blob, name: string): string {
  const path = URL.createObjectURL(file)
  names.set(path, name)
  return path
}

const nameOf = (path: string): string => names.get(path) ?? 'file'

const read = async (path: string): Promise<Blob> => (await fetch(path)).blob()

export const files: Files = {
  async upload(url, path, { part = 'file', fields = {}, headers } = {}) {
    const body = new FormData()
    for (const [name, value] of Object.entries(fields)) body.append(name, value)
    body.append(part, await read(path), nameOf(path))
    return (await send('POST', url, body, headers)).body.text()
  },
  async download(url) {
    const { status, body, header } = await send('GET', url)
    return { status, path: pathOf(body, nameIn(header('content-disposition'), url)) }
  },
  async readBase64(path) {
    const file = await read(path)
    return new Promise((resolve, reject) => {
      const reader = new FileReader()
      // The result looks like `data:image/png;base64,iVBO`; all up to the first comma is cut,
      // which leaves `iVBO`.
      reader.onload = () => resolve(String(reader.result).replace(/^[^,]*,/, ''))
      reader.onerror = () => reject(reader.error ?? new Error('unreadable'))
      reader.readAsDataURL(file)
    })
  },
  /** A new tab shows what the browser can show; anything else, and pages, which could run scripts, are saved. */
  async openDocument(path) {
    const { type } = await read(path)
    // `image/png` opens in a tab, while `image/svg+xml` and `text/html` fall through to the
    // download. A blocked window comes back as null, so the answer is then false.
    if (/^(image\/(?!svg)|video\/|audio\/|application\/pdf|text\/plain)/.test(type))
      return !!window.open(path)
    const link = document.createElement('a')
    link.href = path
    link.download = nameOf(path)
    link.click()
    return true
  },
  nameOf,
  release(paths) {
    for (const path of paths) {
      URL.revokeObjectURL(path)
      names.delete(path)
    }
  },
  async keep(name, path) {
    const file = await read(path)
    // The bytes are read out before the write, so the kept entry no longer depends on the path and
    // survives its release.
    const bytes = await file.arrayBuffer()
    await writeFile(`kept ${name}`, { name: nameOf(path), type: file.type, bytes })
  },
  async findKept(name) {
    const file = await readFile<Kept | File>(`kept ${name}`)
    if (!file) return undefined
    const content = file instanceof File ? file : new Blob([file.bytes], { type: file.type })
    return pathOf(content, file.name)
  },
  async drop(name) {
    await removeFile(`kept ${name}`)
  },
}

function nameIn(disposition: string | null, url: string): string {
  // `attachment; filename*=UTF-8''a%20b.pdf` gives `a%20b.pdf`, which is decoded below to `a
  // b.pdf`. Without a name in the header the last part of the address counts:
  // `/files/7/plan.pdf?x=1` gives `plan.pdf`.
  const told = /filename\*=UTF-8''([^;]+)|filename="?([^";]+)/i.exec(disposition ?? '')
  const name = told?.[1] ?? told?.[2] ?? new URL(url, location.href).pathname.split('/').pop() ?? ''
  try {
    // A stray percent sign, as in `100%.pdf`, makes the decoding throw; such a name is used as it
    // came.
    return decodeURIComponent(name) || 'file'
  } catch {
    return name
  }
}
