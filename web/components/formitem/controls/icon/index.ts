/*
 * Registers the icon as a one-line control drawn by its own component.
 */
import { defineControl } from '../../control'
import Icon from './Icon.vue'

export const icon = defineControl({ type: 'icon', oneLine: true, component: Icon })
