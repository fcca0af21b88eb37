/*
 * Describes the click script of a picture, which gets the row.
 */
import type { EventScript } from '@/lib/scripts/events'

export const imageEvents: readonly EventScript[] = [
  {
    key: 'clickevent',
    click: true,
    method: 'img_{key}_click',
    params: ['row'],
    async: true,
    fault: '挂载图片[{name}]点击事件出错:',
  },
]
