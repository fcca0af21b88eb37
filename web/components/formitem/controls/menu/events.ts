import type { EventScript } from '@/lib/scripts/events'

/** The script of a menu's design, which gets the entry that was clicked. */
export const menuEvents = [
  { key: 'clickevent', method: 'menuClick1', params: ['item'], async: true, evenBlank: true },
] as const satisfies readonly EventScript[]
