import type { EventScript } from '@/lib/scripts/events'

/** The script of a sign-in control, which runs when the user has signed in. */
export const loginEvents = [
  { key: 'clickevent', method: 'okclick', params: ['logininfo'], async: true, evenBlank: true },
] as const satisfies readonly EventScript[]
