/*
 * Defines the office control, whose editor is imported on demand and handed the config with its
 * key.
 */
import { defineControl } from '../../control'
import { lazilyPlaced } from '../placed'

export const office = defineControl({
  type: 'office',
  component: lazilyPlaced(
    () => import('@/components/office/OfficeEditor.vue'),
    (_item, config) => ({ key: config.key, config }),
  ),
})
