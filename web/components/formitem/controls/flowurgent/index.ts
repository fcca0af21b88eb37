import { defineControl } from '../../control'
import Urgency from './Urgency.vue'

export const flowurgent = defineControl({ type: 'flowurgent', component: Urgency })
