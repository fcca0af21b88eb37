import { watch } from 'vue'
import type { Net, Params } from '../types'
import { played } from './played'

const longest = 60_000

const isOnline = () => navigator.onLine && !played.isOffline

/** Every request of the stand-ins goes through here, so that the panel can cut them off. */
export async function ask(url: string, options: RequestInit = {}): Promise<Response> {
  if (played.isOffline) throw new Error('offline')
  return fetch(url, { credentials: 'include', signal: AbortSignal.timeout(longest), ...options })
}

export const net: Net = {
  async request(method, url, params = {}, format = 'form') {
    const response =
      method === 'GET' ? await ask(withQuery(url, params)) : await ask(url, post(params, format))
    return { status: response.status, body: await response.text() }
  },
  isOnline,
  ownServer: `${location.origin}/`,
  onChange(handler) {
    const tell = () => handler(isOnline())
    const stop = watch(() => played.isOffline, tell)
    addEventListener('online', tell)
    addEventListener('offline', tell)
    return () => {
      stop()
      removeEventListener('online', tell)
      removeEventListener('offline', tell)
    }
  },
}

function post(params: Params, format: 'form' | 'json'): RequestInit {
  if (format === 'form') return { method: 'POST', body: form(params) }
  return { method: 'POST', body: JSON.stringify(params), headers: { 'content-type': 'application/json' } }
}

function withQuery(url: string, params: Params): string {
  const query = form(params).toString()
  return query ? url + (url.includes('?') ? '&' : '?') + query : url
}

function form(params: Params): URLSearchParams {
  const present = Object.entries(params).filter(([, value]) => value !== undefined && value !== null)
  return new URLSearchParams(present.map(([name, value]) => [name, String(value)]))
}
