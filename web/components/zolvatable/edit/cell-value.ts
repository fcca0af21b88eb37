import type { GridColumn } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { knownCodes } from '@common/values-in'
import { choiceRows, codeNames, columnChoices, type Choice } from '@/components/host/column-names'
import type { Row } from '@/components/host/host'
import { listOf } from '@/components/host/record/read'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'

/** The same as users read them. */
export function namedChoices(column: GridColumn, dataSets: Row | undefined): Choice[] {
  return columnChoices(column, dataSets).map(({ label, value }) => ({ label: getLang(label), value }))
}

/** What a cell holds though its column offers it no longer, by the names that the column has for codes. */
export function formerChoices(column: GridColumn, offered: readonly Choice[], value: unknown): Choice[] {
  const names = codeNames(column).map(([code, name]) => ({ value: code, label: getLang(textOf(name)) }))
  const held = listOf(value, knownCodes(names.map((one) => one.value))).map(textOf)
  const isOffered = (code: string) => offered.some((one) => textOf(one.value) === code)
  return names.filter((one) => held.includes(textOf(one.value)) && !isOffered(textOf(one.value)))
}

/** A field that the design shows or stores of such rows, and that they don't have. */
export function missingChoiceField(column: GridColumn, dataSets: Row | undefined): string | undefined {
  const { labelname = '', valuename = '' } = fieldOf(column).settings
  const [first] = choiceRows(column, dataSets)
  return first && [labelname, valuename].find((name) => !(name in first))
}
