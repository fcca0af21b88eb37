import { defineControl } from '../../control'
import { textEvents } from './events'
import Text from './Text.vue'

const value = { record: 'plain', filter: 'plain' } as const

export const text = defineControl({
  type: 'text',
  keepsSize: true,
  framed: true,
  value,
  underlined: true,
  component: Text,
  events: textEvents,
})

export const textarea = defineControl({
  type: 'textarea',
  framed: true,
  value,
  underlined: true,
  component: Text,
})
