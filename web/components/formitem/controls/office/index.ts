import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const office = defineControl({ type: 'office', component: lazily(() => import('./OfficeItem.vue')) })
