import { defineControl } from '../../control'
import Tag from './Tag.vue'

export const tag = defineControl({
  type: 'tag',
  component: Tag,
  events: [
    {
      key: 'clickevent',
      method: 'tag_{key}_click',
      params: ['config', 'item'],
      async: true,
      filled: true,
      fault: '挂载按钮[{name}]点击事件出错:',
    },
  ],
})
