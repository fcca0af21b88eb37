import { defineControl } from '../../control'
import { tagEvents } from './events'
import Tag from './Tag.vue'

export const tag = defineControl({
  type: 'tag',
  component: Tag,
  events: tagEvents,
})
