import type { EventScript } from '@/lib/scripts/events'

/** The click script of a chart, which gets what the drawing library tells of the clicked element. */
export const chartEvents: readonly EventScript[] = [
  { key: 'clickevent', click: true, method: 'itemClick1', params: ['para'], evenBlank: true },
]
