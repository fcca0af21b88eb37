/*
 * Defines the cascader control, with a lazily loaded component and cascaderData for both record
 * and filter.
 */
import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const cascader = defineControl({
  type: 'cascader',
  keepsSize: true,
  framed: 'group',
  value: { record: 'cascaderData', filter: 'cascaderData' },
  component: lazily(() => import('./Cascader.vue')),
})
