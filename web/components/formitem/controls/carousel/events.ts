import type { EventScript } from '@/lib/scripts/events'

/** The script of a carousel's design, which gets the picture that was clicked. */
export const carouselEvents: readonly EventScript[] = [
  {
    key: 'clickevent',
    click: true,
    method: 'carousel_{key}_click',
    params: ['item'],
    async: true,
    evenBlank: true,
    fault: '走马灯[{name}]点击事件出错:',
  },
]
