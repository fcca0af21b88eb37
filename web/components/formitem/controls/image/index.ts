import { defineControl } from '../../control'
import { imageEvents } from './events'
import Image from './Image.vue'
import { imageMembers } from './members'

export const image = defineControl({
  type: 'image',
  component: Image,
  members: imageMembers,
  events: imageEvents,
})
