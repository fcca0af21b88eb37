import { defineControl } from '../../control'
import Divider from './Divider.vue'

export const divider = defineControl({ type: 'divider', component: Divider })
