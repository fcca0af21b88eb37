import type { ControlDescriptor } from '@common/design'
import { kitLook } from '@/kit/design-values'
import { isBlank, isOn, textOf } from '../../item/item'

export interface BadgeLook {
  /** Empty for a mere dot. */
  text: string
  /** A colour of the theme. */
  colour: string
}

/** The mark on a button or tag that tells its number; none for zero. */
export function badgeOf(
  { showbadge, showbadgedot, badgemax, badgetype }: ControlDescriptor,
  value: unknown,
  kind: unknown = badgetype,
): BadgeLook | undefined {
  if (!isOn(showbadge) || isBlank(value) || Number(value) === 0) return undefined
  const colour = `var(--${kitLook(kind).replace('primary', 'accent') || 'danger'})`
  if (showbadgedot && Number(value) > 0) return { text: '', colour }
  const most = Number(badgemax)
  return { text: most && Number(value) > most ? `${most}+` : textOf(value), colour }
}
