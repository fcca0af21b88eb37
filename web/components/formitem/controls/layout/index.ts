/*
 * Registers the grid row; its box has no margin, as rowStyle sets it.
 */
import { defineControl } from '../../control'
import Layout from './Layout.vue'

export const layout = defineControl({ type: 'layout', box: () => ({ margin: '' }), component: Layout })
