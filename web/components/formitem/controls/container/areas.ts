/*
 * Works out which areas of a page container are shown and how they are styled, from the stored
 * settings and whether the device is a phone. `areasOf` fills in missing areas first, so the other
 * functions can read settings without checks. Nothing here keeps state.
 */
import type { StyleValue } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { inPixels, themeStyle, withUnit } from '@/kit/design-values'
import { isBlank, isOn, textOf } from '../../item/item'

/**
 * Settings are `unknown` because stored ones may be text, numbers or flags; the functions below
 * convert them on reading.
 */
interface Areas {
  header: {
    visible?: unknown
    title?: unknown
    auto?: unknown
    height?: unknown
    topcss?: unknown
    topcss1?: unknown
  }
  aside: {
    visible?: unknown
    width?: unknown
    title?: unknown
    titlecss?: unknown
    defhidden?: unknown
  }
  main: { key?: string }
}

/** The settings of a page container's areas. */
export function areasOf({ header, aside, main }: ControlDescriptor): Areas {
  // An area that is missing or null becomes an empty object, so destructuring it cannot throw.
  return { header: header ?? {}, aside: aside ?? {}, main: main ?? {} }
}

/** Which of the areas around the main one have controls that the page shows. */
export function shownAreas(config: ControlDescriptor) {
  const { header, aside } = areasOf(config)
  const layout = textOf(config.layout) || 'ud'
  // Blank counts as shown. The text '0' needs its own test, since it is truthy.
  const isShown = ({ visible }: { visible?: unknown }) =>
    isBlank(visible) || (Boolean(visible) && visible !== '0')
  // Header and footer are one band, at the top for 'ud' and at the bottom for 'du'. The footer
  // does not look at `visible`, and `aside` may come out as a count, so test it for truth only.
  const hasBand = Boolean(config.headeritems?.length) || !isBlank(header.title)
  return {
    header: layout === 'ud' && isShown(header) && hasBand,
    footer: layout === 'du' && hasBand,
    aside: ['lr', 'rl'].includes(layout) && isShown(aside) && config.asideitems?.length,
  }
}

/** A phone's own style, else the common one, else the usual one of the device. */
function chosen(own: unknown, phone: unknown, isPhone: boolean, usual: [string, string]): string {
  // Blank text falls through: on a phone with just the common style set, that one wins over the
  // usual.
  return themeStyle((isPhone && textOf(phone)) || textOf(own) || usual[isPhone ? 1 : 0])
}

export function headerStyle(config: ControlDescriptor, isPhone: boolean): StyleValue {
  // Automatic height wins over a number; a height of 0 or none gives 80px.
  const { auto, height, topcss, topcss1 } = areasOf(config).header
  return [
    chosen(topcss, topcss1, isPhone, ['padding:10px 20px', 'padding:10px 0']),
    { height: isOn(auto) ? 'auto' : `${inPixels(height) || 80}px` },
  ]
}

export function mainStyle({ maincss, maincss1 }: ControlDescriptor, isPhone: boolean): StyleValue {
  return chosen(maincss, maincss1, isPhone, ['padding:2px', 'padding:0px'])
}

export function asideStyle(config: ControlDescriptor, isSpread: boolean): StyleValue {
  // A folded column keeps a strip of 30px. Spread, it takes its width, or 300px for 0 or none.
  const width = inPixels(areasOf(config).aside.width) || 300
  return [themeStyle(textOf(config.asidecss)), { width: `${isSpread ? width : 30}px` }]
}

/** In the drawer that a phone has in place of the column. */
export function drawerStyle({ asidecss, asidecss1 }: ControlDescriptor): StyleValue {
  return [{ boxSizing: 'border-box', height: '100%' }, chosen(asidecss, asidecss1, true, ['', ''])]
}

export function containerStyle({ flowshow, minheight, autoflex }: ControlDescriptor, isPhone: boolean) {
  // Flowing needs both a phone and the setting. The minimum height counts off phones only; a phone
  // gets 'min-content'.
  const flows = isPhone && isOn(flowshow)
  return {
    height: flows ? 'auto' : '100%',
    minHeight: (!isPhone && withUnit(minheight)) || 'min-content',
    flex: autoflex ? '1' : '',
    display: flows ? 'block' : '',
  }
}
