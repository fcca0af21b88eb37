/*
 * Sends requests through XMLHttpRequest, whose progress events show whether bytes still move.
 * `send` gives back the raw blob with its status and headers, which `files` uses too, while
 * `net.request` decides how the params travel and reads the body as text. A status such as 404 or
 * 500 doesn't reject, so callers have to check it.
 */
import type { Net, Params } from '../types'

const longest = 60_000
/**
 * The closing slash keeps a host whose name merely begins like this one from passing the prefix
 * test in `send`.
 */
const ownServer = `${location.origin}/`

interface Answer {
  status: number
  body: Blob
  header(name: string): string | null
}

/**
 * Any status is an answer. A request may take as long as it moves: it is given up when nothing has gone or come for a
 * minute.
 */
export function send(
  method: string,
  url: string,
  body?: FormData | URLSearchParams | string,
  headers: Record<string, string> = {},
): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest()
    let timer: ReturnType<typeof setTimeout> | undefined
    const moved = () => {
      // Each sign of movement replaces the running timer, so at most one is pending for a request.
      clearTimeout(timer)
      timer = setTimeout(() => request.abort(), longest)
    }
    request.open(method, url)
    request.withCredentials = true
    request.responseType = 'blob'
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value)
    request.onprogress = moved
    // Whoever watches what leaves makes the browser ask another server for its leave first.
    if (body instanceof FormData || new URL(url, ownServer).href.startsWith(ownServer))
      request.upload.onprogress = moved
    request.onload = () =>
      resolve({
        status: request.status,
        body: request.response as Blob,
        header: (name) => request.getResponseHeader(name),
      })
    request.onerror = () => reject(new Error('The connection was lost'))
    // Here `abort` is called by the timer alone, which is why an abort is reported as a
    // standstill.
    request.onabort = () => reject(new Error('The connection stood still'))
    request.onloadend = () => clearTimeout(timer)
    // The first minute starts before anything has moved; a server that never answers fires no
    // progress event that could start it.
    moved()
    request.send(body)
  })
}

export const net: Net = {
  async request(method, url, params = {}, { format = 'form', headers } = {}) {
    // A GET carries its params in the address, other methods in the body. For a form the browser
    // sets the content type by itself, but JSON is sent as plain text and needs the header.
    const { status, body } = await (method === 'GET'
      ? send(method, withQuery(url, params), undefined, headers)
      : format === 'form'
        ? send(method, url, form(params), headers)
        : send(method, url, JSON.stringify(params), { ...headers, 'content-type': 'application/json' }))
    return { status, body: await body.text() }
  },
  isOnline: () => navigator.onLine,
  ownServer,
  onChange(handler) {
    const tell = () => handler(navigator.onLine)
    addEventListener('online', tell)
    addEventListener('offline', tell)
    return () => {
      removeEventListener('online', tell)
      removeEventListener('offline', tell)
    }
  },
}

function withQuery(url: string, params: Params): string {
  const query = form(params).toString()
  // `/list?page=1` with `{ size: 5 }` becomes `/list?page=1&size=5`; without any params the
  // address stays as it is.
  return query ? url + (url.includes('?') ? '&' : '?') + query : url
}

function form(params: Params): URLSearchParams {
  // Absent values are dropped, as `String` would send them as the words `null` and `undefined`.
  // Zero, false and empty texts stay: `{ a: 0, b: '', c: null }` becomes `a=0&b=`.
  const present = Object.entries(params).filter(([, value]) => value !== undefined && value !== null)
  return new URLSearchParams(present.map(([name, value]) => [name, String(value)]))
}
