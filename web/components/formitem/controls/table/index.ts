import { defineControl } from '../../control'
import Table from './Table.vue'

export const table = defineControl({ type: 'table', component: Table })
