import type { EventScript } from '@/lib/scripts/events'

const params = ['data', 'column']

/** The scripts of a Gantt chart's design. The last two follow clicks in the columns for new tasks. */
export const ganttEvents: readonly EventScript[] = [
  { key: 'clickevent', click: true, method: 'gantt_{key}_click', params, async: true },
  { key: 'addevent', click: true, method: 'gantt_{key}_addclick', params, async: true },
  { key: 'addchildrenevent', click: true, method: 'gantt_{key}_addchildrenclick', params, async: true },
]
