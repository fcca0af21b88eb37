import type { EventScript } from '@/lib/scripts/events'

/** The script that runs when a timer's time is up. Older designs call the timer's design `row`. */
export const timerEvents = [
  {
    key: 'stopevent',
    method: 'stopevent1',
    params: ['config', 'row'],
    fault: '控件[{name}]计时停止事件出错:',
  },
] as const satisfies readonly EventScript[]
