import { defineControl } from '../../control'
import { paddedBox } from '../../item/box-style'
import { lazily } from '../lazily'

export const esign = defineControl({
  type: 'esign',
  component: lazily(() => import('./Sign.vue')),
  box: paddedBox,
})
