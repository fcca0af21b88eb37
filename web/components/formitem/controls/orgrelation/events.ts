import type { EventScript } from '@/lib/scripts/events'

/** The scripts of an organisation chart's design. */
export const relationEvents = [
  { key: 'nodehtmlevent', method: 'nodeFormat', params: ['nodedata'], whileDrawing: true },
  { key: 'clickevent', click: true, method: 'nodeClick', params: ['nodeid', 'nodedata'] },
] as const satisfies readonly EventScript[]
