import { fixedText } from '@common/rounding'

/** A share in whole percent, but no part is written as nothing or as the whole. */
export function shareText(share: number): string {
  const percent = share * 100
  const isNearEnd = (percent > 0 && percent < 1) || (percent > 99 && percent < 100)
  if (!isNearEnd) return `${fixedText(percent, 0)}%`
  const shown = Math.min(Math.max(percent, 0.01), 99.99)
  return `${Number(fixedText(shown, 2))}%`
}
