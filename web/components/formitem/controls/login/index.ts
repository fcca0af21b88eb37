import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const login = defineControl({ type: 'login', component: lazily(() => import('./Login.vue')) })
