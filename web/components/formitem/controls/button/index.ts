/*
 * Ties the button's component and click script to the layout flags of its control.
 */
import { defineControl } from '../../control'
import Button from './Button.vue'
import { clickScript } from './events'

export const button = defineControl({
  type: 'button',
  fitsContent: true,
  oneLine: true,
  sized: true,
  component: Button,
  events: [clickScript],
})
