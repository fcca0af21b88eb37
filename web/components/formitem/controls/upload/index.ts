import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const upload = defineControl({ type: 'upload', component: lazily(() => import('./Upload.vue')) })
