import type { GridColumn } from '@common/design'
import { valuesIn } from '@common/values-in'
import { shownNumber } from '@/lib/format/numbers'
import { getStr, textOf } from '@/lib/format/text'
import { codeNames, type NamedValue } from './column-names'

/** What is shown for a value: design texts may hold markup, the value itself comes back as it is. */
export type CellText = (value: unknown) => unknown

export const same: CellText = (value) => value

/** In which language the names of choices are given: scripts know them as they were written. */
export type Translate = (name: string) => string
export const asWritten: Translate = (name) => name

/** Chosen values by their texts: the number 1 and the text "1" are the same choice. */
export function named(entries: readonly NamedValue[], translate: Translate): CellText {
  if (!entries.length) return same
  const names = new Map(entries.map(([value, name]) => [textOf(value), name]))
  return (value) => {
    const name = names.get(textOf(value))
    return typeof name === 'string' ? translate(name) : (name ?? value)
  }
}

/** The names that a column has for coded values, also for several of them in one text. */
export function codeText(column: GridColumn, translate = asWritten): CellText {
  const names = codeNames(column)
  if (!names.length) return shownNumber
  const nameOf = named(names, translate)
  return (value) => {
    const code = getStr(value)
    const name = nameOf(code)
    if (name !== code) return name
    const codes = valuesIn(textOf(code))
    const names = codes.map(nameOf)
    return codes.length > 1 && names.every((one, place) => one !== codes[place])
      ? names.join(translate('、'))
      : value
  }
}
