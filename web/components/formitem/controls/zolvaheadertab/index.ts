import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const zolvaheadertab = defineControl({
  type: 'zolvaheadertab',
  component: lazily(() => import('./HeaderTab.vue')),
  events: [
    {
      key: 'clickevent',
      method: 'item_click',
      params: ['data'],
      async: true,
      filled: true,
      fault: 'tab菜单[{name}]点击事件出错:',
    },
  ],
})
