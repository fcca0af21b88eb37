import type { StyleValue } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { pictureAddress } from '@/lib/files/picture-address'
import { isOn, textOf } from '../../item/item'

export function cardStyle(config: ControlDescriptor): StyleValue {
  const { autoflex, databind, display, cardmargin, cardwidth, cardstyle, bgimg } = config
  const isInline = display === 'inline-block'
  return [
    {
      flex: isOn(autoflex) ? '1' : '',
      display: isOn(databind) ? textOf(display) : '',
      margin: isOn(databind) && isInline ? textOf(cardmargin) : '',
      width: isInline ? textOf(cardwidth) || 'auto' : '',
    },
    textOf(cardstyle),
    textOf(bgimg) ? background(config) : '',
  ]
}

function background({ bgimg, bgcover, bgsize, bgposx, bgposy }: ControlDescriptor): StyleValue {
  return {
    backgroundImage: `url(${JSON.stringify(pictureAddress(textOf(bgimg).trim()))})`,
    backgroundRepeat: 'no-repeat',
    backgroundSize: textOf(bgcover === 'custome' ? bgsize : bgcover),
    backgroundPositionX: textOf(bgposx),
    backgroundPositionY: textOf(bgposy),
  }
}
