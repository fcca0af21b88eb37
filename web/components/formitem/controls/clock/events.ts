import type { EventScript } from '@/lib/scripts/events'

/** The script that runs when a timer's time is up. */
export const timerEvents = [
  { key: 'stopevent', method: 'stopevent1', params: ['config'] },
] as const satisfies readonly EventScript[]
