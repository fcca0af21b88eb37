/*
 * Declares the script that is asked about a date to decide whether it is disabled.
 */
import type { EventScript } from '@/lib/scripts/events'

export const dateEvents: readonly EventScript[] = [
  {
    key: 'disabledevent',
    method: 'date_{key}_disabled',
    params: ['date'],
    evenBlank: true,
    throws: true,
    fault: '挂载日期[{name}]日期限制事件出错:',
    whileDrawing: true,
  },
]
