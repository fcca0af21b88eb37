import type { ControlDescriptor } from '@common/design'
import { defineControl } from '../../control'
import { isOn, textOf } from '../../item/item'
import Card from './Card.vue'
import { cardMembers } from './members'

const isBound = ({ databind }: ControlDescriptor) => isOn(databind)

export const card = defineControl({
  type: 'card',
  box: ({ cardstyle }) => declarations(textOf(cardstyle)),
  component: Card,
  members: cardMembers,
  events: [
    {
      key: 'clickevent',
      method: 'btn_{key}_click',
      params: ['btnname', 'itemdata'],
      async: true,
      throws: true,
      fault: '挂载卡片按钮[{name}]点击事件出错:',
    },
    {
      key: 'cardValueChanged',
      method: 'cardValueChanged_{name}',
      params: ['field', 'value', 'row'],
      async: true,
      filled: true,
      onHost: true,
      when: isBound,
      fault: '挂载卡片[{name}]值变更事件出错:',
    },
    {
      key: 'cardDataBind',
      method: 'cardDataBind_{key}',
      params: ['rowdata', 'config', 'row'],
      filled: true,
      onHost: true,
      throws: true,
      when: isBound,
      fault: '挂载卡片[{name}]绑定事件出错:',
    },
  ],
})

/** Pairs as in "color:red;margin:0"; what is no pair is left out. */
function declarations(text: string): Record<string, string> {
  const pairs = text.split(';').map((part) => part.split(':'))
  return Object.fromEntries(
    pairs.filter((pair) => pair.length === 2).map(([name = '', value = '']) => [name.trim(), value.trim()]),
  )
}
