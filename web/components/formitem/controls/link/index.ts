/*
 * Registers a one-line link that runs the button's click script.
 */
import { defineControl } from '../../control'
import { clickScript } from '../button/events'
import Link from './Link.vue'

export const link = defineControl({ type: 'link', oneLine: true, component: Link, events: [clickScript] })
