import { isOn, type ControlDescriptor } from '@common/design'
import { measureText } from '../figures'

const numberOr = (stored: unknown, standard: number) => {
  const number = Number.parseFloat(String(stored))
  return Number.isNaN(number) ? standard : number
}

/** The scale of a gauge. */
export function scaleOf(config: ControlDescriptor) {
  const min = Number(config.min) || 0
  const max = Number(config.max) || 100
  const start = numberOr(config.startangle, 90)
  const end = numberOr(config.endangle, 450)
  const angleOf = (value: number) => {
    const share = (value - min) / (max - min || 1)
    return start + (end - start) * Math.min(Math.max(share, 0), 1)
  }
  const [from, to] = [Math.min(start, end), Math.max(start, end)]
  const parts = [0, 1, 2, 3, 4]
    .map((part) => min + ((max - min) * part) / 4)
    .map((value) => ({ text: measureText(value), angle: angleOf(value) }))
  return {
    start,
    end,
    angleOf,
    /** The scale leaves the lowest place free: at 90 degrees, round after round. */
    isOpenBelow: Math.ceil((from - 110) / 360) * 360 + 90 > to + 20,
    // Where a whole circle ends it begins.
    marks:
      isOn(config.showaxistick) || isOn(config.showaxislabel) ? parts.slice(to - from >= 360 ? 1 : 0) : [],
  }
}
