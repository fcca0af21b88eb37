import { clickScript } from '../button'
import { defineControl } from '../../control'
import Label from './Label.vue'

export const label = defineControl({
  type: 'label',
  component: Label,
  events: [{ ...clickScript, when: ({ options }) => Boolean(options?.blink) }],
})
