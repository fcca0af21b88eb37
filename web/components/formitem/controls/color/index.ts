import { defineControl } from '../../control'
import { isOn, optionsOf } from '../../item/item'
import { lazily } from '../lazily'

export const color = defineControl({
  type: 'color',
  framed: true,
  value: { record: 'plain' },
  component: lazily(() => import('./Colour.vue')),
  // It may also be changed while the form is locked, but not when its own design says no.
  members: (item) => ({
    get isOpen() {
      const { breadonly, locked } = optionsOf(item.config)
      return !item.disabled && !isOn(breadonly) && !isOn(locked)
    },
  }),
})
