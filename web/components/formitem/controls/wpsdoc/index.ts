/*
 * Defines the WPS document control, whose component is imported lazily and gets the form's design
 * as `bdev`.
 */
import { defineControl } from '../../control'
import { lazilyPlaced } from '../placed'

export const wpsdoc = defineControl({
  type: 'wpsdoc',
  component: lazilyPlaced(
    () => import('@/components/wps/OnlineDocument.vue'),
    ({ form }, config) => ({ key: config.key, config, bdev: form.design }),
  ),
})
