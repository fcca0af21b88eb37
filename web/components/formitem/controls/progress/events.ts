/*
 * Declares the script that turns the bar's value into its text while it is drawn.
 */
import type { EventScript } from '@/lib/scripts/events'

export const progressEvents: readonly EventScript[] = [
  {
    key: 'formatevent',
    method: 'progress_{key}_format',
    params: ['value'],
    evenBlank: true,
    throws: true,
    fault: '挂载进度条[{name}]格式化事件出错:',
    whileDrawing: true,
  },
]
