import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const esign = defineControl({ type: 'esign', component: lazily(() => import('./Sign.vue')) })
