import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const login = defineControl({
  type: 'login',
  box: () => ({ height: '100%', width: '100%' }),
  component: lazily(() => import('./Login.vue')),
})
