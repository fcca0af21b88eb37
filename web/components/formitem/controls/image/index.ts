import { defineControl } from '../../control'
import Image from './Image.vue'

export const image = defineControl({
  type: 'image',
  component: Image,
  events: [
    {
      key: 'clickevent',
      method: 'img_{key}_click',
      params: ['row'],
      async: true,
      filled: true,
      fault: '挂载图片[{name}]点击事件出错:',
    },
  ],
})
