import type { EventScript } from '@/lib/scripts/events'

/** The scripts of a region map: a click on a region, which gets what the drawing library tells of it, and on the button. */
export const mapEvents: readonly EventScript[] = [
  { key: 'clickevent', click: true, method: 'itemClick1', params: ['para'], evenBlank: true },
  { key: 'btnclickevent', click: true, method: 'btnClick1', evenBlank: true },
]
