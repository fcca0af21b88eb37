import { loadTemplate } from '@/kit/templates'
import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const usertmp = defineControl({
  type: 'usertmp',
  component: lazily(() => import('./UserTemplateItem.vue')),
  preload: ({ options }) => loadTemplate(String(options?.temp ?? '')),
})
