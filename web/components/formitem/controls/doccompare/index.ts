/*
 * Loads the comparison component on demand and hands it the form's design flag as bdev.
 */
import { defineControl } from '../../control'
import { lazilyPlaced } from '../placed'

export const doccompare = defineControl({
  type: 'doccompare',
  component: lazilyPlaced(
    () => import('@/components/wps/DocumentCompare.vue'),
    ({ form }, config) => ({ key: config.key, config, bdev: form.design }),
  ),
})
