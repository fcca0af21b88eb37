import { isChinese } from '@/lib/translation'
import { textWidth } from './texts'

/**
 * Writes the ticks of an axis that reaches up to a value: with the digits that they need, and counted in 万 and 亿 where
 * these have no room.
 */
export function tickText(reach: number, room: number, places = 10): (value: number) => string {
  const whole = new Intl.NumberFormat('en', { maximumFractionDigits: places })
  const short = { notation: 'compact', maximumFractionDigits: 6 } as const
  const format =
    textWidth(whole.format(reach), 12) <= room
      ? whole
      : new Intl.NumberFormat(isChinese() ? 'zh' : 'en', short)
  // There is a negative 0.
  return (value) => format.format(value + 0)
}
