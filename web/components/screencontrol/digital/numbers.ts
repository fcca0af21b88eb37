import type { ControlDescriptor } from '@common/design'
import { textOf } from '@/lib/format/text'
import type { Row } from '@/components/host'
import { textWidth } from '../figures'

const mark = '{nt}'

/** The display's template. Designers type its line breaks as two characters. */
export const templateOf = ({ content }: ControlDescriptor) => textOf(content).replaceAll('\\n', '\n')

/** A number for each mark of the template: the display would append one that has no place. */
export function numbersOf(config: ControlDescriptor, data: unknown): number[] {
  const rows = (Array.isArray(data) ? data : [data]) as (Row | undefined)[]
  const places = templateOf(config).split(mark).length - 1 || 1
  return rows.slice(0, places).map((row) => Number(row?.[textOf(config.valuefield)]) || 0)
}

/** About how wide the display's longest line is, in parts of the font's size. */
export function widthOf(template: string, numbers: readonly number[], decimals: number): number {
  let next = 0
  const text = (template || mark).replaceAll(mark, () => (numbers[next++] ?? 0).toFixed(decimals))
  return Math.max(...text.split('\n').map(textWidth))
}
