import type { StyleValue } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { themeColour, withUnit } from '@/kit/design-values'
import { isOn, textOf } from '../../item/item'

const growing = { flex: '1', display: 'flex', flexDirection: 'inherit' } as const

/** The outer box: place and size. */
export function outerStyle(config: ControlDescriptor, isPhone: boolean): StyleValue {
  const { display, width, height, dockheight, mobilepos, padding, margin, padding_mobile, margin_mobile } =
    config
  const ownHeight = textOf(mobilepos && isPhone ? dockheight : height)
  return [
    config.autoflex ? growing : {},
    {
      display: textOf(display),
      width: withUnit(width),
      height: ownHeight,
      '--own-height': ownHeight || 'auto',
      padding: withUnit(isPhone ? padding_mobile : padding),
      margin: withUnit(isPhone ? margin_mobile : margin),
      background: themeColour(config.bgcolor),
      borderRadius: withUnit(config.borderradius),
    },
    textOf(config.viewstyle),
  ]
}

/** The inner box: how the children stand in it. */
export function innerStyle(config: ControlDescriptor): StyleValue {
  const { flex, flexdirection, alignitems, justify } = config
  return [
    config.autoflex ? growing : {},
    isOn(flex)
      ? {
          display: 'flex',
          flexWrap: flexdirection === 'row' ? 'wrap' : undefined,
          flexDirection: textOf(flexdirection) as 'row',
          alignItems: textOf(alignitems),
          justifyContent: textOf(justify),
        }
      : {},
  ]
}
