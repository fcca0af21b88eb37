import { defineControl } from '../../control'
import { tagEvents } from './events'
import Tag from './Tag.vue'

export const tag = defineControl({
  type: 'tag',
  oneLine: true,
  component: Tag,
  // A long text is cut there; it would not make room by itself.
  box: () => ({ maxWidth: '100%' }),
  events: tagEvents,
})
