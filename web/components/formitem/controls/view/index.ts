import { defineControl } from '../../control'
import View from './View.vue'

export const view = defineControl({ type: 'view', component: View })
