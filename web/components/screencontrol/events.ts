import type { EventScript } from '@/lib/scripts/events'

/** The click script of a screen's widget, which gets its data. */
export const clickEvents: readonly EventScript[] = [
  { key: 'clickevent', click: true, method: 'itemClick1', params: ['data'] },
]
