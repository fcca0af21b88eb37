import { defineControl } from '../../control'
import { textOf } from '../../item/item'
import Affix from './Affix.vue'

export const affix = defineControl({
  type: 'affix',
  box: ({ offsettype, offsettop }) => ({
    position: 'sticky',
    [textOf(offsettype) || 'top']: `${Number(offsettop) || 0}px`,
    background: 'var(--page)',
    zIndex: 10,
  }),
  component: Affix,
})
