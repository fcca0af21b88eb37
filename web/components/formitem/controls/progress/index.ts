import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const progress = defineControl({
  type: 'progress',
  framed: 'group',
  value: { record: 'plain' },
  component: lazily(() => import('./Progress.vue')),
  events: [
    {
      key: 'formatevent',
      method: 'progress_{key}_format',
      params: ['value'],
      throws: true,
      fault: '挂载进度条[{name}]格式化事件出错:',
    },
  ],
})
