import { isBlank } from '@common/blank'
import type { GridColumn } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { wordsOf } from '@/kit/markup-text'
import { textOf } from '@/lib/format/text'
import { getLang, inEveryLanguage } from '@/lib/translation'
import { columnChoices, type Choice } from '@/components/host/column-names'
import type { Row } from '@/components/host/host'
import { isLabel, isTicked } from './cell-text'

const ticks = { true: '是', false: '否' }

/** A check box in words: those of its design, or plain ones where it has none. */
export function tickText(column: GridColumn, value: unknown): string {
  const { trueview, falseview } = fieldOf(column).settings
  const [view, plain] = isTicked(column, value) ? [trueview, ticks.true] : [falseview, ticks.false]
  return isBlank(value) ? '' : getLang(wordsOf(textOf(view)) || plain)
}

/** The values that a column's cells can hold, by the texts that they may be told by; nothing where they show themselves. */
export function captionsOf(column: GridColumn, dataSets?: Row): Choice[] {
  const { enumarr } = column
  const { holds } = fieldOf(column)
  if (holds === 'tick') {
    const { truelabel, trueview, falselabel, falseview } = fieldOf(column).settings
    if (isBlank(truelabel) && isBlank(falselabel)) return []
    // Spreadsheets say TRUE for a tick.
    const words = (value: unknown, view: unknown, plain: string, written: string, digit: string) =>
      [wordsOf(textOf(view)), ...inEveryLanguage(plain), written, written.toLowerCase()]
        .concat(isLabel(digit, value) ? digit : [])
        .filter(Boolean)
        .map((label) => ({ label, value }))
    return [
      ...words(truelabel, trueview, ticks.true, 'TRUE', '1'),
      ...words(falselabel, falseview, ticks.false, 'FALSE', '0'),
    ]
  }
  const names = Array.isArray(enumarr) ? (enumarr as { code: unknown; name: unknown }[]) : []
  const choices =
    holds === 'choice'
      ? columnChoices(column, dataSets)
      : names.map(({ code, name }) => ({ label: textOf(name), value: code }))
  return choices.flatMap(({ label, value }) =>
    inEveryLanguage(label).map((name) => ({ label: wordsOf(name), value })),
  )
}

/** The same to pick from: each value once, as users read it. */
export function pickedChoices(column: GridColumn, dataSets?: Row): Choice[] {
  const choices = new Map<string, Choice>()
  for (const { value, label } of captionsOf(column, dataSets)) {
    const known = textOf(value)
    if (!choices.has(known)) choices.set(known, { value, label: getLang(label) })
  }
  return [...choices.values()]
}
