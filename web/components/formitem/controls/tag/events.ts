import type { EventScript } from '@/lib/scripts/events'

export const tagEvents: readonly EventScript[] = [
  {
    key: 'clickevent',
    click: true,
    method: 'tag_{key}_click',
    params: ['config', 'item'],
    async: true,
    fault: '挂载按钮[{name}]点击事件出错:',
  },
]
