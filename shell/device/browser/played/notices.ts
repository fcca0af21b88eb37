/*
 * Holds the listeners for received and tapped notices and calls them when `playNotice` is used.
 * Handlers sit in sets, so one registered twice for an event runs once, and either stop removes
 * it.
 */
import type { Push, PushNotice, Stop } from '../../types'

type Handler = (notice: PushNotice) => void
const handlers = { receipt: new Set<Handler>(), tap: new Set<Handler>() }

export function playNotice(event: keyof typeof handlers, notice: PushNotice): void {
  for (const handler of handlers[event]) handler(notice)
}

const listen = (event: keyof typeof handlers, handler: Handler): Stop => {
  handlers[event].add(handler)
  return () => handlers[event].delete(handler)
}

export const playedNotices: Pick<Push, 'onReceive' | 'onTap'> = {
  onReceive: (handler) => listen('receipt', handler),
  onTap: (handler) => listen('tap', handler),
}
