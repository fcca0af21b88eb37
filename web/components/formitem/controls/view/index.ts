/*
 * Defines the container block as a control, whose surrounding box gets an automatic height when it
 * is a drawer.
 */
import { defineControl } from '../../control'
import View from './View.vue'

export const view = defineControl({
  type: 'view',
  box({ mobiledistype, mobiledistypepc }, isPhone) {
    const isDrawer = isPhone ? mobiledistype !== '' : mobiledistypepc
    return isDrawer ? { margin: '', height: 'auto' } : { margin: '' }
  },
  component: View,
})
