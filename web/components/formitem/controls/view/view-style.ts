import type { StyleValue } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { leastHeight, themeColour, withUnit } from '@/kit/design-values'
import { isOn, textOf } from '../../item/item'

const scrolls = /overflow(-y)?\s*:\s*(auto|scroll|hidden|clip)/

const growing = { flex: '1', display: 'flex', flexDirection: 'inherit' } as const

/** The outer box: place and size. What scrolls, or stands in what does, keeps its height. */
export function outerStyle(config: ControlDescriptor, isPhone: boolean, isInScroller = false): StyleValue {
  const { display, width, height, dockheight, mobilepos, padding, margin, padding_mobile, margin_mobile } =
    config
  const keepsHeight = isInScroller || scrolls.test(textOf(config.viewstyle))
  return [
    config.autoflex ? growing : {},
    {
      display: textOf(display),
      width: withUnit(width),
      // What a phone keeps in view leaves room for the form.
      ...(mobilepos && isPhone
        ? { height: withUnit(dockheight), maxHeight: '50dvh', overflow: 'auto' }
        : keepsHeight
          ? { height: withUnit(height), minHeight: 0 }
          : leastHeight(withUnit(height), textOf(display))),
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
