import { defineControl } from '../../control'
import { isOn } from '../../item/item'
import { tagEvents } from './events'
import Tag from './Tag.vue'

export const tag = defineControl({
  type: 'tag',
  oneLine: true,
  component: Tag,
  showsRows: ({ options }) => isOn(options?.fromdatasource),
  neededFields: ({ options }) => [options?.field],
  // A long text is cut there; it would not make room by itself.
  box: () => ({ maxWidth: '100%' }),
  events: tagEvents,
})
