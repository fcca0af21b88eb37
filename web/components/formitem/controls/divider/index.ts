/*
 * Registers the divider with its box.
 */
import { defineControl } from '../../control'
import Divider from './Divider.vue'

export const divider = defineControl({
  type: 'divider',
  // Under autoflex even a vertical line gets no inline box.
  box: ({ autoflex, options }) =>
    !autoflex && options?.direction === 'vertical' ? { display: 'inline-block' } : undefined,
  component: Divider,
})
