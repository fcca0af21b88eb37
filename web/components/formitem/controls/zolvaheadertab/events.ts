/*
 * Ties the script under `clickevent` to the method `item_click`, with `data` as its parameter.
 */
import type { EventScript } from '@/lib/scripts/events'

export const headerTabEvents: readonly EventScript[] = [
  {
    key: 'clickevent',
    click: true,
    method: 'item_click',
    params: ['data'],
    async: true,
    fault: 'tab菜单[{name}]点击事件出错:',
  },
]
