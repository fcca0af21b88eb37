import type { EventScript } from '@/lib/scripts/events'

/** The script of a sign-in control, which runs in place of the way to the main frame. */
export const loginEvents = [
  { key: 'clickevent', method: 'okclick', params: ['logininfo'], async: true, evenBlank: true },
] as const satisfies readonly EventScript[]
