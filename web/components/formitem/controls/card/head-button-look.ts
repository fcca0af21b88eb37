import type { ControlDescriptor } from '@common/design'
import { buttonClass } from '@/kit/controls/button-look'

/** The buttons of a card's head. A link without a type has the accent colour, as all of them in the cards of rows. */
export function headButtonLook(
  { btntype, btnplain, btnshap }: ControlDescriptor,
  size: unknown,
  isRow = false,
) {
  const isLink = isRow || btnshap !== 'button'
  const type = isRow ? '' : btntype
  return buttonClass({ type: type || (isLink ? 'text' : ''), size, plain: btnplain, isLink })
}
