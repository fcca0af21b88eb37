import { defineControl } from '../../control'
import { lazily } from '../lazily'
import { stepMembers } from './members'

export const step = defineControl({
  type: 'step',
  component: lazily(() => import('./Steps.vue')),
  members: stepMembers,
  events: [
    {
      key: 'clickevent',
      method: 'btn_{key}_click',
      params: ['index', 'item'],
      async: true,
      throws: true,
      fault: '挂载步骤条[{name}]点击事件出错:',
    },
  ],
})
