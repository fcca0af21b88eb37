import type { CSSProperties } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { withUnit } from '@/kit/design-values'
import { textOf } from '@/lib/format/text'

/** The line of a clock or countdown, which never grows wider than its place. */
export function lineStyle(
  config: ControlDescriptor,
  line: 'date' | 'time',
  /** What its longest text leaves room for, in hundredths of the width. */
  share: number,
): CSSProperties {
  const size = withUnit(config[`${line}size`])
  const colour = textOf(config[`${line}color`])
  return {
    fontSize: size ? `min(${size}, ${share}cqi)` : undefined,
    fontWeight: textOf(config[`${line}weight`]) || undefined,
    // Blue is what designs hold when nobody chose a colour.
    color: colour && colour !== 'blue' ? colour : undefined,
    textAlign: (textOf(config.align) || undefined) as CSSProperties['textAlign'],
  }
}
