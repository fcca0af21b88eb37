import { v4 as uuid } from 'uuid'
import type { Push, PushNotice, Stop } from '../types'
import { storage } from './storage'

type Handler = (notice: PushNotice) => void
const handlers = { receipt: new Set<Handler>(), tap: new Set<Handler>() }

export function playNotice(event: keyof typeof handlers, notice: PushNotice): void {
  for (const handler of handlers[event]) handler(notice)
}

const listen = (event: keyof typeof handlers, handler: Handler): Stop => {
  handlers[event].add(handler)
  return () => handlers[event].delete(handler)
}

export const push: Push = {
  async clientId() {
    if (!storage.get('cid')) storage.set('cid', uuid())
    return storage.get('cid')
  },
  onReceive: (handler) => listen('receipt', handler),
  onTap: (handler) => listen('tap', handler),
  addChannel() {
    // A browser has no notification channels.
  },
  setBadge(count) {
    const { setAppBadge, clearAppBadge } = navigator as Partial<Navigator>
    void (count ? setAppBadge?.call(navigator, count) : clearAppBadge?.call(navigator))?.catch(
      () => undefined,
    )
  },
}
