import { defineControl } from '../../control'
import Time from './Time.vue'

export const time = defineControl({
  type: 'time',
  framed: true,
  value: { record: 'plain', filter: 'plain' },
  component: Time,
})
