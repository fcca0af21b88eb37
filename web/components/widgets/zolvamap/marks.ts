import type { ControlDescriptor } from '@common/design'
import { asMarkup } from '@/kit/escape'
import { uuid } from '@/lib/format/keys'
import { textOf } from '@/lib/format/text'
import { calculateDistance, type Point } from '@/lib/places'
import type { Row } from '@/components/host'
import { asStored } from '@/components/host/row-words'

/** A place of a row on the map. */
export interface Mark {
  lng: string
  lat: string
  label: string
  /** Names its marker on the map. */
  key: string
  data: Row
}

/** Two values joined by ","; nothing when the text holds more or fewer. */
export function pairOf(text: unknown): [string, string] | undefined {
  const [first = '', second, ...more] = typeof text === 'string' ? text.split(',') : []
  return second === undefined || more.length ? undefined : [first.trim(), second.trim()]
}

/** The place named by two numbers as a text. */
export function pointOf(text: unknown): [lng: string, lat: string] | undefined {
  const pair = pairOf(text)
  return pair?.every((part) => part !== '' && Number.isFinite(Number(part))) ? pair : undefined
}

export function marksOf(rows: readonly Row[], config: ControlDescriptor, words = asStored): Mark[] {
  const { lnglatfield, textfield, textfieldtemp, markertype } = config
  /** A pointer's text is drawn as markup, of which the design is the author and not the row. */
  const template = String(textfieldtemp || '{v}')
  const labelOf = (text: string) =>
    markertype === 'pointer' ? template.replace('{v}', () => asMarkup(text)) : text
  return rows.flatMap((row) => {
    const point = pointOf(row[String(lnglatfield)])
    if (!point) return []
    const [lng, lat] = point
    const text = textOf(words(textfield, row[String(textfield)]))
    return [{ lng, lat, label: labelOf(text), key: uuid(), data: row }]
  })
}

/** Whether marks look the same on the map, whatever else their rows hold. */
export const isSameDrawing = (some: readonly Mark[], others: readonly Mark[]) =>
  some.length === others.length &&
  some.every(({ lng, lat, label }, at) => {
    const other = others[at]
    return lng === other?.lng && lat === other.lat && label === other.label
  })

/** The marks within the design's distance of its centre. */
export function nearMarks(marks: readonly Mark[], { markdistance, centerpos }: ControlDescriptor): Mark[] {
  const limit = Number(markdistance)
  const centre: Point | undefined = pointOf(centerpos)
  if (!(limit > 0) || !centre) return [...marks]
  return marks.filter(({ lng, lat }) => calculateDistance(centre, [lng, lat]) <= limit)
}
