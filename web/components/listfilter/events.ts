import type { EventScript } from '@/lib/scripts/events'

/** The script of a filter panel or a search button, which may stop the search. */
export const filterEvents = [
  { key: 'clickevent', method: 'userdef_click', params: ['filterinfo'], evenBlank: true },
] as const satisfies readonly EventScript[]
