import type { CSSProperties, StyleValue } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { withUnit } from '@/kit/design-values'
import { pictureAddress } from '@/lib/files/picture-address'
import { isOn, textOf } from '../../item/item'

const hasPercentWidth = ({ display, cardwidth }: ControlDescriptor) =>
  display === 'inline-block' && textOf(cardwidth).includes('%')

/**
 * An inline box shrinks to its content, so a percentage needs a box with a width: the whole line for the cards of a
 * data set, the card's own for a single one. It is no `width`, which a view sets for its children.
 */
export function cardBoxWidth(config: ControlDescriptor, isBound = isOn(config.databind)): CSSProperties {
  if (!hasPercentWidth(config)) return {}
  return { inlineSize: isBound ? 'var(--full-width)' : withUnit(config.cardwidth) }
}

export function cardStyle(config: ControlDescriptor, isBound = isOn(config.databind)): StyleValue {
  const { autoflex, display, cardmargin, cardwidth, cardstyle, bgimg } = config
  const isInline = display === 'inline-block'
  const fillsBox = hasPercentWidth(config) && !isBound
  return [
    {
      flex: isOn(autoflex) ? '1' : '',
      display: isBound ? textOf(display) : '',
      margin: isBound && isInline ? withUnit(cardmargin) : '',
      width: isInline && !fillsBox ? withUnit(cardwidth) || 'auto' : '',
    },
    textOf(cardstyle),
    textOf(bgimg) ? background(config) : '',
  ]
}

function background({ bgimg, bgcover, bgsize, bgposx, bgposy }: ControlDescriptor): StyleValue {
  return {
    backgroundImage: `url(${JSON.stringify(pictureAddress(textOf(bgimg).trim()))})`,
    backgroundRepeat: 'no-repeat',
    backgroundSize: withUnit(bgcover === 'custome' ? bgsize : bgcover),
    backgroundPositionX: withUnit(bgposx),
    backgroundPositionY: withUnit(bgposy),
  }
}
