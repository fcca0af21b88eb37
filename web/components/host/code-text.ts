import type { GridColumn } from '@common/design'
import { codesIn, knownCodes, pathTexts } from '@common/values-in'
import { shownNumber } from '@/lib/format/numbers'
import { getStr, textOf } from '@/lib/format/text'
import { codeNames, isSingle, type NamedValue } from './column-names'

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

/** The ways through a tree that a cascader has stored. */
const pathText = (value: unknown, translate: Translate) =>
  typeof value === 'string' ? pathTexts(value)?.join(translate('、')) : undefined

/** The names that a column has for coded values, also for several of them in one text. */
export function codeText(column: GridColumn, translate = asWritten): CellText {
  const names = codeNames(column)
  if (!names.length) return (value) => pathText(value, translate) ?? shownNumber(value)
  const nameOf = named(names, translate)
  const known = knownCodes(names.map(([code]) => textOf(code)))
  return (value) => {
    const code = getStr(value)
    const codes = codesIn(textOf(code), known, !isSingle(column))
    if (codes.length > 1) return codes.map(nameOf).join(translate('、'))
    const name = nameOf(codes[0])
    return name === codes[0] ? value : name
  }
}
