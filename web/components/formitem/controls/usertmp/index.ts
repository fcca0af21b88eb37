import { loadTemplate } from '@/kit/templates'
import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const usertmp = defineControl({
  type: 'usertmp',
  sized: true,
  component: lazily(() => import('./UserTemplateItem.vue')),
  preload: ({ options }) => loadTemplate(String(options?.temp ?? '')),
})
