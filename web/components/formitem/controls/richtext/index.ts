import { markRaw } from 'vue'
import { editorOption } from '@/kit/richtext/settings'
import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const richtext = defineControl({
  type: 'richtext',
  framed: 'group',
  value: { record: 'plain' },
  asksFor: 'text',
  component: lazily(() => import('./RichTextField.vue')),
  members: () => ({ editorOption: markRaw(editorOption()) }),
})
