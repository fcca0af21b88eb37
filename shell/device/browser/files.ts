import type { Files } from '../types'
import { ask } from './net'

/** Names of the files behind the blob addresses that serve as their paths. */
const names = new Map<string, string>()

export function pathOf(file: Blob, name: string): string {
  const path = URL.createObjectURL(file)
  names.set(path, name)
  return path
}

const read = async (path: string): Promise<Blob> => (await fetch(path)).blob()

export const files: Files = {
  async upload(url, path, { part = 'file', fields = {}, headers } = {}) {
    const body = new FormData()
    for (const [name, value] of Object.entries(fields)) body.append(name, value)
    body.append(part, await read(path), names.get(path) ?? 'file')
    return (await ask(url, { method: 'POST', body, headers })).text()
  },
  async download(url) {
    const response = await ask(url)
    return { status: response.status, path: pathOf(await response.blob(), nameIn(response, url)) }
  },
  async readBase64(path) {
    const file = await read(path)
    return new Promise((resolve, reject) => {
      const reader = new FileReader()
      reader.onload = () => resolve(String(reader.result).replace(/^[^,]*,/, ''))
      reader.onerror = () => reject(reader.error ?? new Error('unreadable'))
      reader.readAsDataURL(file)
    })
  },
  /** A new tab shows what the browser can show; anything else, and pages, which could run scripts, are saved. */
  async openDocument(path) {
    const { type } = await read(path)
    const link = document.createElement('a')
    link.href = path
    if (/^(image\/(?!svg)|video\/|audio\/|application\/pdf|text\/plain)/.test(type)) link.target = '_blank'
    else link.download = names.get(path) ?? ''
    link.click()
  },
}

function nameIn(response: Response, url: string): string {
  const told = /filename\*=UTF-8''([^;]+)|filename="?([^";]+)/i.exec(
    response.headers.get('content-disposition') ?? '',
  )
  const name = told?.[1] ?? told?.[2] ?? new URL(url, location.href).pathname.split('/').pop() ?? ''
  try {
    return decodeURIComponent(name) || 'file'
  } catch {
    return name
  }
}
