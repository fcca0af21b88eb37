/*
 * Declares the click script of a step, an asynchronous one that gets its index and item.
 */
import type { EventScript } from '@/lib/scripts/events'

export const stepEvents: readonly EventScript[] = [
  {
    key: 'clickevent',
    click: true,
    method: 'btn_{key}_click',
    params: ['index', 'item'],
    async: true,
    evenBlank: true,
    throws: true,
    fault: '挂载步骤条[{name}]点击事件出错:',
  },
]
