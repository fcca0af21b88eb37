import { defineControl } from '../../control'
import { imageEvents } from './events'
import Image from './Image.vue'

export const image = defineControl({
  type: 'image',
  component: Image,
  events: imageEvents,
})
