import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const tree = defineControl({ type: 'tree', component: lazily(() => import('./Tree.vue')) })
