import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const wpsdoc = defineControl({
  type: 'wpsdoc',
  component: lazily(() => import('./OnlineDocumentItem.vue')),
})
