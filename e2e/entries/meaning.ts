import { readDate } from '@common/read-date'
import { readNumber } from '@common/read-number'
import { storedDate } from '@/lib/read-value'
import type { ModelField } from '../../server/company/model'
import type { Shown } from './boxes'

/** What choices are stored as, by the texts that they are shown by. */
export type Codes = Readonly<Partial<Record<string, string>>>

export interface Meant {
  field: ModelField
  /** Of its control. */
  type?: string | undefined
  codes?: Codes | undefined
}

const inOrder = (codes: readonly string[]) => codes.join().split(',').sort().join()

const isNone = (text: string) => (text === '0' ? '' : text)
const withoutBlanks = (text: string) => text.replace(/\s/g, '')

/** What boxes can't show, by the type of their controls. */
const unseen: Partial<Record<string, (text: string) => string>> = {
  rate: isNone,
  progress: isNone,
  // Lines stand in elements of their own.
  coder: withoutBlanks,
  richtext: withoutBlanks,
}

/** What somebody reads in a box, as records hold it. */
export function meaningOf(shown: Shown, meant: Meant): string {
  const text = textOf(shown, meant)
  return unseen[meant.type ?? '']?.(text) ?? text
}

function textOf({ text, ticked }: Shown, { field, codes }: Meant): string {
  if (field.type === 'flag') return ticked ? String(ticked.length) : text === '是' ? '1' : '0'
  if (ticked ?? codes) {
    const texts = ticked ?? (text ? text.split('、') : [])
    return inOrder(texts.map((one) => codes?.[one] ?? `?${one}`))
  }
  if (!text || field.type === 'text') return text
  if (field.type === 'number') return String(readNumber(text) ?? `?${text}`)
  const date = readDate(text)
  return date ? storedDate(date, { kind: field.type as 'date' }).replaceAll('/', '-') : `?${text}`
}

/** A value of the page or the database, written in the same way. */
export function plainValue(value: unknown, { field, type = '', codes }: Meant): string {
  const text = String(value ?? '')
  if (field.type === 'flag') return text === '1' || text === 'true' ? '1' : '0'
  if (field.type === 'date' || field.type === 'datetime') return text.replaceAll('/', '-')
  if (codes) return text === '[]' ? '' : inOrder([text])
  const plain =
    field.type === 'number' && text ? String(Number(text)) : type === 'richtext' ? wordsOf(text) : text
  return unseen[type]?.(plain) ?? plain
}

/** Whether a box shows this value. Moments are written without their seconds. */
export function isShownBy(shown: Shown, value: unknown, meant: Meant): boolean {
  const [read, held] = [meaningOf(shown, meant), plainValue(value, meant)]
  const isToTheMinute = meant.field.type === 'datetime' && /^\S+ \d\d:\d\d$/.test(shown.text ?? '')
  return isToTheMinute ? read.slice(0, 16) === held.slice(0, 16) : read === held
}

const wordsOf = (markup: string) => new DOMParser().parseFromString(markup, 'text/html').body.textContent
