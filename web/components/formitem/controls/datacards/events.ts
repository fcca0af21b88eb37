import type { EventScript } from '@/lib/scripts/events'

/** The script of a group of data cards, which gets the entry that was clicked. */
export const dataCardEvents: readonly EventScript[] = [
  { key: 'clickevent', click: true, method: 'itemClick1', params: ['item'], evenBlank: true },
]
