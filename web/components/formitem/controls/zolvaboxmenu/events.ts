import type { EventScript } from '@/lib/scripts/events'

/** The script of a box menu's design, which gets the entry that was clicked. */
export const boxMenuEvents: readonly EventScript[] = [
  {
    key: 'clickevent',
    click: true,
    method: 'btn_{key}_click',
    params: ['data'],
    async: true,
    evenBlank: true,
    fault: '挂载宫格导航[{name}]点击事件出错:',
  },
]
