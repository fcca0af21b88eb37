import { figureText } from '../figures'

/** Figures for the scale below bars: four to eight round ones up to the largest value, each with its place in percent. */
export function axisOf(largest: number): { text: string; place: number }[] {
  if (!(largest > 0)) return [{ text: '0', place: 0 }]
  const power = 10 ** Math.floor(Math.log10(largest))
  const step = power * ([0.2, 0.5, 1, 2].find((part) => largest / (part * power) <= 7) ?? 2)
  return Array.from({ length: Math.floor(largest / step + 1e-9) + 1 }, (_, at) => ({
    text: figureText(at * step),
    place: ((at * step) / largest) * 100,
  }))
}
