import type { CSSProperties } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { leastHeight, withUnit } from '@/kit/design-values'
import type { ControlDefinition } from '../control'
import { isBlank, optionsOf, textOf } from './item'

/** It stands beside others, as words do. */
export const isInline = ({ display }: ControlDescriptor) => textOf(display).startsWith('inline')

/** The style of an item's outer box as far as its design says anything. Its type has the last word. */
export function boxStyle(
  control: ControlDefinition,
  config: ControlDescriptor,
  isPhone: boolean,
): CSSProperties {
  const { autoflex, autoheight, display, valign } = config
  const width = textOf(config.width) || textOf(optionsOf(config).width)
  const height = withUnit(config.height)
  const style: CSSProperties = {
    margin: withUnit((isPhone && config.margin1) || config.margin),
    verticalAlign: textOf(valign),
    display: textOf(display),
    height: height === '0px' ? '' : height,
  }
  if (autoflex || autoheight) style.flexDirection = 'inherit'
  if (autoflex) Object.assign(style, { display: 'flex', flex: '1', width: width ? '' : '100%' })
  if (isPhone && config.flowshow) style.height = 'auto'
  Object.assign(style, placeStyle(config))
  if (config.mobilepos) style.height = ''
  if (isPhone && config.autowidth) style.width = '100%'
  Object.assign(style, control.box?.(config, isPhone))
  if (style.margin && style.width === '100%') style.width = 'var(--full-width)'
  const least = isBlank(style.minHeight) ? leastHeight(style.height, textOf(style.display)) : {}
  return Object.fromEntries(Object.entries({ ...style, ...least }).filter(([, value]) => !isBlank(value)))
}

/** For controls that have no other place for their padding. */
export const paddedBox = ({ padding }: ControlDescriptor): CSSProperties =>
  isBlank(padding) ? {} : { padding: withUnit(padding), boxSizing: 'border-box' }

/** Where a control stands that is taken out of the page's flow, or moved in it. */
export function placeStyle(config: ControlDescriptor): CSSProperties {
  if (!config.position) return {}
  const sides = (['left', 'right', 'top'] as const).filter((side) => !isBlank(config[side]))
  return {
    position: textOf(config.position) as CSSProperties['position'],
    ...Object.fromEntries(sides.map((side) => [side, withUnit(config[side])])),
  }
}
