import { measureText } from '../figures'

export interface AxisFigure {
  text: string
  /** In percent. */
  place: number
  /**
   * How far the next figure is, in percent, when the scale has room for this one: figures go by halves, first every
   * second one, then every second one of the others.
   */
  free: number
}

/** Figures for the scale below bars: four to eight round ones up to the largest value. */
export function axisOf(largest: number): AxisFigure[] {
  if (!(largest > 0)) return [{ text: '0', place: 0, free: 100 }]
  const power = 10 ** Math.floor(Math.log10(largest))
  const step = power * ([0.2, 0.5, 1, 2].find((part) => largest / (part * power) <= 7) ?? 2)
  const distance = (step / largest) * 100
  return Array.from({ length: Math.floor(largest / step + 1e-9) + 1 }, (_, at) => ({
    text: measureText(at * step),
    place: at * distance,
    // The largest power of two that divides its number. The first one always stays.
    free: at ? (at & -at) * distance : 1000,
  }))
}
