import { defineControl } from '../../control'
import Text from './Text.vue'

const value = { record: 'plain', filter: 'plain' } as const

export const text = defineControl({
  type: 'text',
  framed: true,
  value,
  asksFor: 'text',
  takesFocus: true,
  underlined: true,
  component: Text,
  events: [
    {
      key: 'txtbtnclickevent',
      method: 'text_{key}_click',
      params: ['pos'],
      async: true,
      fault: '挂载文本框[{name}]按钮点击事件出错:',
    },
    {
      key: 'txtenterevent',
      method: 'text_{key}_enter',
      async: true,
      fault: '挂载文本框[{name}]进入事件出错:',
    },
  ],
})

export const textarea = defineControl({
  type: 'textarea',
  framed: true,
  value,
  asksFor: 'text',
  underlined: true,
  component: Text,
})
