import type { EventScript } from '@/lib/scripts/events'

/** Of an entry of the menu. */
export const entryScript: EventScript = {
  key: 'clickevent1',
  method: 'btn_{key}_click1',
  params: ['item'],
  async: true,
  fault: '挂载按钮[{name}]点击事件出错:',
}

export const dropdownButtonEvents: readonly EventScript[] = [
  {
    key: 'clickevent',
    method: 'btn_{key}_click',
    async: true,
    fault: '挂载按钮[{name}]点击事件出错:',
  },
  entryScript,
]
