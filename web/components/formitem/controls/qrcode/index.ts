import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const qrcode = defineControl({ type: 'qrcode', component: lazily(() => import('./QrCode.vue')) })
