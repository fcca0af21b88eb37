import { defineControl } from '../../control'
import type { EventScript } from '../../item/scripts'
import DropdownButton from './DropdownButton.vue'

/** Of an entry of the menu. */
export const entryScript: EventScript = {
  key: 'clickevent1',
  method: 'btn_{key}_click1',
  params: ['item'],
  async: true,
  filled: true,
  fault: '挂载按钮[{name}]点击事件出错:',
}

export const dropdownbtn = defineControl({
  type: 'dropdownbtn',
  component: DropdownButton,
  events: [
    {
      key: 'clickevent',
      method: 'btn_{key}_click',
      async: true,
      filled: true,
      fault: '挂载按钮[{name}]点击事件出错:',
    },
    entryScript,
  ],
})
