/*
 * Registers the embedded page and cuts off whatever overflows its box.
 */
import { defineControl } from '../../control'
import InlineFrame from './InlineFrame.vue'

export const iframe = defineControl({
  type: 'iframe',
  box: () => ({ overflow: 'hidden' }),
  component: InlineFrame,
})
