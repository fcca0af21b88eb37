import { defineControl } from '../../control'
import Table from './Table.vue'

export const table = defineControl({
  type: 'table',
  box: ({ autoflex, height }) => ({ height: autoflex || height === '100%' ? '100%' : 'auto' }),
  component: Table,
})
