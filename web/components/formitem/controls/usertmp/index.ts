import { loadTemplate } from '@/kit/templates'
import { defineControl } from '../../control'
import { paddedBox } from '../../item/box-style'
import { lazily } from '../lazily'

export const usertmp = defineControl({
  type: 'usertmp',
  fitsContent: true,
  sized: true,
  box: paddedBox,
  component: lazily(() => import('./UserTemplateItem.vue')),
  preload: ({ options }) => loadTemplate(String(options?.temp ?? '')),
})
