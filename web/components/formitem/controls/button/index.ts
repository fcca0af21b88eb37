import type { EventScript } from '../../item/scripts'
import { defineControl } from '../../control'
import Button from './Button.vue'

/** Of everything that is pressed like a button. */
export const clickScript: EventScript = {
  key: 'clickevent',
  method: 'btn_{key}_click',
  params: ['itemdata'],
  async: true,
  throws: true,
  fault: '挂载按钮[{name}]点击事件出错:',
}

export const button = defineControl({ type: 'button', component: Button, events: [clickScript] })
