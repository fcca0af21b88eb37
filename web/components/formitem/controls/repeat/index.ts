/*
 * Registers the repeat control, which counts as showing rows whatever its config says.
 */
import { defineControl } from '../../control'
import Repeat from './Repeat.vue'

export const repeat = defineControl({ type: 'repeat', component: Repeat, showsRows: () => true })
