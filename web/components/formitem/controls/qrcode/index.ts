/*
 * Joins the type `qrcode` to its lazy view, in a padded box that fits its content.
 */
import { defineControl } from '../../control'
import { paddedBox } from '../../item/box-style'
import { lazily } from '../lazily'

export const qrcode = defineControl({
  type: 'qrcode',
  fitsContent: true,
  component: lazily(() => import('./QrCode.vue')),
  box: paddedBox,
})
