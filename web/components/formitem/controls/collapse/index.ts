/*
 * Pairs the type with its component; no value is declared.
 */
import { defineControl } from '../../control'
import Collapse from './Collapse.vue'

export const collapse = defineControl({ type: 'collapse', component: Collapse })
