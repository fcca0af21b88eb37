import type { EventScript } from '@/lib/scripts/events'

export const textEvents: readonly EventScript[] = [
  {
    key: 'txtbtnclickevent',
    method: 'text_{key}_click',
    params: ['pos'],
    async: true,
    evenBlank: true,
    fault: '挂载文本框[{name}]按钮点击事件出错:',
  },
  {
    key: 'txtenterevent',
    method: 'text_{key}_enter',
    async: true,
    evenBlank: true,
    fault: '挂载文本框[{name}]进入事件出错:',
  },
]
