/*
 * Turns the settings of a grid row into styles: column widths, the row itself and each column's
 * cell. Values that plain CSS properties cannot carry, such as gutter and spans, go out as custom
 * properties for the style sheet. The functions only read the config, and phone settings take the
 * place of the general ones where they are filled in.
 */
import type { CSSProperties } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { heightInBox, inPixels, leastHeight, themeColour, withUnit } from '@/kit/design-values'
import { isBlank, textOf } from '../../item/item'

/**
 * Border settings below are && chains that may end in false or undefined; both are dropped here,
 * so an unset side leaves no property behind.
 */
const filled = (style: Record<string, unknown>) =>
  Object.fromEntries(
    Object.entries(style).filter(([, value]) => !isBlank(value) && value !== false),
  ) as CSSProperties

/** How many of 24 parts a column takes on each screen. */
export function spansOf(column: ControlDescriptor, adapts: boolean): Record<string, number> {
  // A missing, zero or unreadable span means the full 24. For a span of 6 with nothing else set,
  // an adapting row gives 6, 24 and 24, and a fixed one gives 6 on every size.
  const wide = Number(column.span) || 24
  return {
    '--span': wide,
    '--span-small': adapts ? Number(column.span1) || 24 : wide,
    '--span-phone': adapts ? Number(column.span2) || 24 : wide,
  }
}

export function rowStyle(config: ControlDescriptor, isPhone: boolean, isScreen = false): CSSProperties {
  // A function, so that the columns are searched only on phones outside big screens, where the
  // answer matters.
  const holdsFilter = () => config.cols?.some(({ items }) => items?.some(({ isfilter }) => Boolean(isfilter)))
  const ground = isPhone && !isScreen && holdsFilter() ? 'var(--surface)' : ''
  // An empty phone gutter falls back to the general one; margin and padding follow the same rule.
  const gutter = (isPhone && config.gutter_mobile) || config.gutter
  return filled({
    '--gutter': `${inPixels(gutter) ?? 0}px`,
    justifyContent: flexPlace(config.justify),
    alignItems: flexPlace(config.align),
    background: themeColour(config.bgcolor) || ground,
    margin: withUnit((isPhone && config.margin_mobile) || config.margin),
    padding: withUnit((isPhone && config.padding_mobile) || config.padding),
    borderRadius: withUnit(config.radius),
    width: withUnit(config.width),
    flex: config.autoflex ? '1' : '',
    ...leastHeight(config.height ? '100%' : ''),
    ...(config.bgimg
      ? { backgroundImage: `url("img/${encodeURI(textOf(config.bgimg))}")`, backgroundSize: '100% 100%' }
      : {}),
  })
}

const places: Record<string, string> = {
  start: 'flex-start',
  end: 'flex-end',
  top: 'flex-start',
  bottom: 'flex-end',
  middle: 'center',
}
/**
 * Words without an entry, such as center, stretch or space-between, are valid CSS already and pass
 * through as they are.
 */
const flexPlace = (word: unknown) => places[textOf(word)] ?? textOf(word)

export function columnStyle(config: ControlDescriptor, place: number, isPhone: boolean): CSSProperties {
  const height = withUnit(config.height)
  // Other settings want a whole rule of a style sheet, so that some write one here, too.
  const line = textOf(config.bordercss).replace(/^\s*border[a-z-]*\s*:|[\s;]+$/gi, '')
  // Once the property name and the semicolon are cut off, 'border: 2px solid red;' leaves 2px
  // solid red. If nothing remains, a thin line in the theme's colour is used.
  const border = line.trim() || '1px solid var(--line)'
  // On phones no line is drawn unless BorderMobile is on, whatever the four side switches say.
  const hasBorders = !isPhone || config.BorderMobile
  // Only the outer lines can be hidden by themselves.
  const hidesLeft = config.hideleftborder && place === 0
  // The last of three columns has place 2. Without cols this compares with -1, which matches no
  // column.
  const hidesRight = config.hiderightborder && place === (config.cols?.length ?? 0) - 1
  return filled({
    textAlign: config.textalign,
    '--text-align': config.textalign,
    borderTop: hasBorders && config.topborder && border,
    borderBottom: hasBorders && config.bottomborder && border,
    borderLeft: hasBorders && config.leftborder && !hidesLeft && border,
    borderRight: hasBorders && config.rightborder && !hidesRight && border,
    display: config.coldisplay ? 'flex' : '',
    alignItems: config.colalignitems,
    justifyContent: config.coljustify,
    '--row-line': height.endsWith('%') ? '' : height,
    ...leastHeight(heightInBox(height)),
    flexDirection: config.flexdirection,
  })
}
