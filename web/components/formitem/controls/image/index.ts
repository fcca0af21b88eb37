/*
 * Registers the picture control for forms; the part and portal versions spread this definition and
 * replace what differs.
 */
import { defineControl } from '../../control'
import { isOn } from '../../item/item'
import { imageEvents } from './events'
import Image from './Image.vue'
import { imageMembers } from './members'

export const image = defineControl({
  type: 'image',
  component: Image,
  showsRows: ({ options }) => isOn(options?.bremote),
  // The fields for address and caption; either may be undefined.
  neededFields: ({ options }) => [options?.field, options?.labelfield],
  members: imageMembers,
  events: imageEvents,
})
