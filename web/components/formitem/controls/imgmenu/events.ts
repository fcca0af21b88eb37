import type { EventScript } from '@/lib/scripts/events'

/** The script of a picture menu's design, which gets the area that was clicked. */
export const imageMenuEvents = [
  { key: 'clickevent', click: true, method: 'img_item_click', params: ['item'], async: true },
] as const satisfies readonly EventScript[]
