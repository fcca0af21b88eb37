/*
 * Registers the urgency choice, drawn in the shared padded box.
 */
import { defineControl } from '../../control'
import { paddedBox } from '../../item/box-style'
import Urgency from './Urgency.vue'

export const flowurgent = defineControl({ type: 'flowurgent', component: Urgency, box: paddedBox })
