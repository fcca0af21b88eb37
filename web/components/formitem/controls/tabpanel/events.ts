import type { EventScript } from '@/lib/scripts/events'

export const tabPanelEvents: readonly EventScript[] = [
  {
    key: 'clickevent',
    click: true,
    method: 'tab_{key}_click',
    params: ['tab'],
    async: true,
    evenBlank: true,
    fault: '挂载多页签[{name}]tab点击事件出错:',
  },
]
