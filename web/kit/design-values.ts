import type { CSSProperties } from 'vue'
import { halfWidth } from '@common/half-width'

/** Designs store words of an older control kit; here they become those of the kit in use. */

export type KitSize = 'small' | 'default' | 'large'

const sizes: Record<string, KitSize> = {
  mini: 'small',
  small: 'default',
  medium: 'default',
  large: 'large',
}

/** Designers store their largest size as the empty text. What has no size at all follows its surroundings. */
export const sizeWord = (word: unknown): string => (word === '' ? 'large' : String(word ?? ''))

export function kitSize(word: unknown): KitSize {
  return sizes[sizeWord(word)] ?? 'default'
}

/** The class that gives an element, and the controls in it, a size; none for what is no size. */
export function sizeClass(word: unknown): string {
  const name = sizeWord(word)
  return Object.hasOwn(sizes, name) ? `control-size-${name}` : ''
}

export type KitLook = '' | 'primary' | 'success' | 'warning' | 'danger' | 'info'

export interface KitButtonLook {
  type: KitLook
  /** Drawn as plain text, without a frame. */
  text: boolean
}

const looks: Record<string, KitLook> = {
  primary: 'primary',
  success: 'success',
  warning: 'warning',
  danger: 'danger',
  error: 'danger',
  info: 'info',
}

export function kitLook(word: unknown): KitLook {
  return looks[String(word)] ?? ''
}

/** The old kit's type "text" was a button in the accent colour without a frame. */
export function kitButtonLook(word: unknown): KitButtonLook {
  return word === 'text' ? { type: 'primary', text: true } : { type: kitLook(word), text: false }
}

const themeColours: Record<string, string> = {
  '#fff': 'var(--surface)',
  '#ffffff': 'var(--surface)',
  '#f0f2f5': 'var(--page)',
  '#f1f1f1': 'var(--page)',
}

/** Designs name the light theme's backgrounds; the other themes have their own in their place. */
export function themeColour(colour: unknown): string {
  const word = String(colour ?? '')
  return themeColours[word.toLowerCase()] ?? word
}

/** The same for the backgrounds that a style text names. */
export function themeStyle(text: string): string {
  return text.replace(
    /(background(?:-color)?\s*:\s*)([^;]+)/gi,
    (_, name: string, colour: string) => name + themeColour(colour.trim()),
  )
}

/**
 * Date patterns such as "yyyy/MM/dd HH:mm:ss" in the tokens of the date library, which the kit's pickers share:
 * years and days are capitals there. Text in square brackets is literal.
 */
export function datePattern(pattern: string): string {
  return pattern.replace(/\[[^\]]*]|y+|d+/g, (token) => (token.startsWith('[') ? token : token.toUpperCase()))
}

/** Lengths as people write them: "２５０", "250px;" and "250 px" can only mean one thing. */
const typedLength = (size: unknown) =>
  halfWidth(String(size ?? ''))
    .replace(/[\s;]+$/, '')
    .replace(/(?<=[\d.])\s+(?=(px|pt|r?em|v[hw]|%)(?!\S))/gi, '')
    .trim()

const properties = ['margin', 'width', 'font-size', 'border-radius', 'background-position', 'background-size']
const isKnown = (length: string) =>
  /^(-?[\d.]+(px|%)\s*)*$/.test(length) ||
  typeof CSS === 'undefined' ||
  properties.some((property) => CSS.supports(property, length.replace(/\s*!important$/, '')))

/**
 * A length for style sheets, or several as margins have them. Designs leave the unit out where they mean pixels.
 * Functions such as "calc(…)" stay as they are, for numbers inside them may be factors. What no browser knows is none:
 * an element that is drawn already would keep the one before it.
 */
export function withUnit(size: unknown): string {
  const text = typedLength(size)
  const length = text.includes('(') ? text : text.replace(/(?<!\S)-?(\d+(\.\d*)?|\.\d+)(?!\S)/g, '$&px')
  return isKnown(length) ? length : ''
}

/** The same length as a number, for what calculates with it. Other units, shares and words have none. */
export function inPixels(size: unknown): number | undefined {
  const text = typedLength(size)
  const number = text ? Number(text.replace(/\s*px$/i, '')) : NaN
  return Number.isFinite(number) ? number : undefined
}

/**
 * A height that a design gives is the least one: what needs more makes the box grow, so that it lies over nothing. What
 * takes a share of the height still gets one of the height given. A box around one element names its display.
 */
export function leastHeight(height: CSSProperties['height'], displayOfOne?: string): CSSProperties {
  if (!height || height === 'auto') return { height }
  if (!ignoresMinContent || String(height).endsWith('%')) return { height, minHeight: 'min-content' }
  const display = displayOfOne?.replace(/^(block|flex)?$/, 'grid').replace(/-(block|flex)$/, '-grid')
  return {
    height: 'auto',
    minHeight: height,
    ...(display && { display, gridTemplate: '1fr / minmax(0, 1fr)' }),
  }
}

/** Firefox does, as a height. There, only grids and what stands in a row give shares of a height that grows. */
const ignoresMinContent = typeof navigator !== 'undefined' && / Gecko\//.test(navigator.userAgent)

/** The height of what fills an item's box. The box has its share of the page already, so a share of that is too little. */
export function heightInBox(height: unknown): string {
  const size = withUnit(height)
  return size.endsWith('%') ? '100%' : size
}

/** The class list of an icon; designs also store a platform icon's name alone ("qelu-common-suo"). */
export function iconClass(words: string | undefined): string {
  const classes = words?.trim() ?? ''
  return /^(qelu|icon)-/.test(classes) ? `iconfont ${classes}` : classes
}

/** The icon class of a menu entry. Older menus hold file names, which aren't drawn. */
export function entryIcon(icon: string | undefined, usual: string): string {
  return iconClass(icon?.trim() && !icon.includes('.') ? icon : usual)
}

/** For menu entries without an icon of their own. */
export const groupIcon = 'qelu-common-fenleiorguangchangorqita'
