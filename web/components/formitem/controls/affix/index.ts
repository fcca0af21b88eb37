/*
 * Turns two settings, a side and a distance, into the sticky box of a form control; without them
 * it sticks to the top at 0px.
 */
import { withUnit } from '@/kit/design-values'
import { defineControl } from '../../control'
import { textOf } from '../../item/item'
import Affix from './Affix.vue'

export const affix = defineControl({
  type: 'affix',
  box: ({ offsettype, offsettop }) => ({
    position: 'sticky',
    [textOf(offsettype) || 'top']: withUnit(offsettop) || '0px',
    // What lies below it stays within reach.
    maxHeight: '50%',
    overflow: 'auto',
    background: 'var(--page)',
    zIndex: 10,
  }),
  component: Affix,
})
