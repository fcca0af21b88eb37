import type { EventScript } from '@/lib/scripts/events'

const params = ['info', 'data']

/** The scripts of a calendar's design. */
export const calendarEvents = [
  { key: 'selectevent', method: 'selectevent1', params: ['info'] },
  { key: 'eventclickevent', method: 'eventclickevent1', params },
  { key: 'datasetclickevent', method: 'datasetclickevent1', params },
  { key: 'eventdragevent', method: 'eventdragevent1', params },
  { key: 'eventresize', method: 'eventresize1', params },
  { key: 'periodchange', method: 'periodchange1', params: ['dstart', 'dend'] },
] as const satisfies readonly EventScript[]
