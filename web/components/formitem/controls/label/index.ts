import { defineControl } from '../../control'
import { labelEvents } from './events'
import Label from './Label.vue'

export const label = defineControl({ type: 'label', component: Label, events: labelEvents })
