/*
 * Registers the rich text control, whose field component is imported on demand and whose editor
 * options follow the translated placeholder.
 */
import { markRaw } from 'vue'
import { editorOption } from '@/kit/richtext/settings'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'
import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const richtext = defineControl({
  type: 'richtext',
  framed: 'group',
  value: { record: 'plain' },
  component: lazily(() => import('./RichTextField.vue')),
  // markRaw keeps Vue from making the editor's options reactive.
  members: ({ config }) => ({
    editorOption: markRaw(editorOption(getLang(textOf(config.options?.placeholder)))),
  }),
})
