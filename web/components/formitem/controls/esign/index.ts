import { defineControl } from '../../control'
import { paddedBox } from '../../item/box-style'
import { isBlank } from '../../item/item'
import { lazilyPlaced } from '../placed'

/** The pad to sign by hand. Its design decides where the picture goes. */
export const esign = defineControl({
  type: 'esign',
  component: lazilyPlaced(
    () => import('@/components/widgets/zolvasign/SignButton.vue'),
    ({ form }, config) =>
      isBlank(config.visible) || config.visible ? { config, bdev: form.design } : undefined,
  ),
  box: paddedBox,
})
