import type { EventScript } from '@/lib/scripts/events'

/** The scripts of a card menu's design. */
export const cardMenuEvents = [
  { key: 'clickevent', click: true, method: 'item_click', params: ['item', 'itemdata'], async: true },
  {
    key: 'iconclickevent',
    click: true,
    method: 'item_click_icon',
    params: ['name', 'item', 'itemdata'],
    async: true,
  },
  // Gives the entries of a menu that stands in a row.
  { key: 'rowfilterevent', method: 'rowfilterevent', params: ['item'], whileDrawing: true },
] as const satisfies readonly EventScript[]
