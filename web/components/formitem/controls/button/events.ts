import type { EventScript } from '@/lib/scripts/events'

/** Of everything that is pressed like a button. */
export const clickScript: EventScript = {
  key: 'clickevent',
  click: true,
  method: 'btn_{key}_click',
  params: ['itemdata'],
  async: true,
  evenBlank: true,
  throws: true,
  fault: '挂载按钮[{name}]点击事件出错:',
}
