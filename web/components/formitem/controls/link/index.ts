import { defineControl } from '../../control'
import { clickScript } from '../button/events'
import Link from './Link.vue'

export const link = defineControl({ type: 'link', component: Link, events: [clickScript] })
