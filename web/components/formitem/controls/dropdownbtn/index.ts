/*
 * Registers the dropdown button as a sized control with its two click scripts.
 */
import { defineControl } from '../../control'
import DropdownButton from './DropdownButton.vue'
import { dropdownButtonEvents } from './events'

export const dropdownbtn = defineControl({
  type: 'dropdownbtn',
  sized: true,
  component: DropdownButton,
  events: dropdownButtonEvents,
})
