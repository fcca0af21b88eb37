import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const usertmp = defineControl({
  type: 'usertmp',
  component: lazily(() => import('./UserTemplateItem.vue')),
})
