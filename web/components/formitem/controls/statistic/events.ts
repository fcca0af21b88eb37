import type { EventScript } from '@/lib/scripts/events'

/** The script of cards, which gets the card that was clicked. */
export const cardEvents = [
  { key: 'clickevent', click: true, method: 'itemClick1', params: ['data'], evenBlank: true },
] as const satisfies readonly EventScript[]
