import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const router = defineControl({ type: 'router', component: lazily(() => import('./Router.vue')) })
