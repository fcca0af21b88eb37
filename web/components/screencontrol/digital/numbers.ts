import { isOn, type ControlDescriptor } from '@common/design'
import { fixedText } from '@common/rounding'
import { formatMoney } from '@/lib/format/numbers'
import { textOf } from '@/lib/format/text'
import type { Row } from '@/components/host'
import { figureText } from '../figures'

const mark = '{nt}'

/** What a flip counter shows. Each mark of its template is replaced by the number of the next row; one without a mark stands before its number. */
export function counterText(config: ControlDescriptor, data: unknown): string {
  // Designers type line breaks as two characters.
  const content = textOf(config.content).replaceAll('\\n', '\n')
  const template = content.includes(mark) ? content : content + mark
  const rows = (Array.isArray(data) ? data : [data]) as (Row | undefined)[]
  const places = Math.min(Math.max(Math.trunc(Number(config.tofixed)) || 0, 0), 20)
  let next = 0
  return template.replaceAll(mark, () => {
    const row = rows[next++]
    return row ? numberText(row[textOf(config.valuefield)], places, isOn(config.valuesplit)) : ''
  })
}

/** A null counts as 0, but not a value that isn't there. What is no number is shown as it came. */
function numberText(value: unknown, places: number, isGrouped: boolean): string {
  if (value === undefined) return ''
  const number = Number(value ?? 0)
  if (!Number.isFinite(number)) return figureText(value)
  return (isGrouped && formatMoney(number, places, true)) || fixedText(number, places)
}
