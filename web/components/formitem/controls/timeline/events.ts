import type { EventScript } from '@/lib/scripts/events'

/** The script of a timeline's design, which gets the row that was clicked. */
export const timelineEvents = [
  {
    key: 'clickevent',
    click: true,
    method: 'itemclick1',
    params: ['item'],
    async: true,
    evenBlank: true,
    fault: '时间线[{name}]点击事件出错:',
  },
] as const satisfies readonly EventScript[]
