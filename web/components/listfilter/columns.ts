import { toRaw } from 'vue'
import type { GridColumn } from '@common/design'
import { dataField } from '@common/fields/column-kinds'
import { shownAs, showsNumbers } from '@common/fields/value-kinds'
import { holdsTexts } from '@common/fields/source-types'
import { parseRecord } from '@common/record-text'
import { choiceNamed } from '@/kit/fields/choice-named'
import { patternDigits } from '@/lib/format/numbers'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'
import type { BodyItem, Row, RowSource } from '@/components/host'
import { columnTitles } from '@/components/host/column-names'
import { formNames } from '@/components/host/column-words'
import { pickedChoices } from '@/components/zolvatable/core/captions'
import { cellForm } from '@/components/zolvatable/core/cell-form'

/** A column that its list can be filtered by. */
export interface FilterColumn extends GridColumn {
  field: string
  dbtype?: string
  /** Of a reference: its type, and the column whose value is taken. */
  f_reftype?: string
  f_retfield?: string
  /** Of an enumeration: its choices as text. */
  f_enumstr?: string
  /** Rows may hold other values, too: its choices are those of forms, and know nothing of what is no longer offered. */
  takesOthers?: boolean
  /** A value may be several of them, joined by ",". */
  hasSeveral?: boolean
  /** Its texts are times of day, without the day. */
  hasTimes?: boolean
  /** The decimals that cells show of numbers which are stored with others. */
  roundedTo?: number | undefined
}

interface ColumnRule {
  needsLabel: boolean
  /** Where the data source says what its fields refer to. */
  kinds: 'fields' | 'items1'
}

interface Given {
  /** The host's data sets, which hold the choices of some columns. */
  dataSets?: Row | undefined
}

export function filterColumns(
  columns: readonly GridColumn[],
  source: RowSource | undefined,
  { needsLabel, kinds, dataSets }: ColumnRule & Given,
): FilterColumn[] {
  const known = (source?.fields ? source[kinds] : undefined) as Record<string, unknown> | undefined
  return columns.flatMap((column) => {
    const field = dataField(column)
    if (!field || (needsLabel && !column.label)) return []
    const kind = filterSettings(known?.[field], column, dataSets)
    const names = source && formNames(source, field)
    const hasTimes = shownAs(column) === 'time' && holdsText(source?.items[field])
    return {
      ...column,
      field,
      ...kind,
      ...(hasTimes && { hasTimes, dbtype: 'text' }),
      takesOthers: names && toRaw(column.enumarr) === toRaw(names),
      hasSeveral: kind.dbtype === 'enum' && holdsText(source?.items[field]),
      roundedTo: roundedTo(column, source?.items[field]),
    }
  })
}

/** Where the data source itself names the decimals, it finds such numbers by them. Texts have no order of numbers. */
const roundedTo = (column: GridColumn, item?: BodyItem) =>
  showsNumbers(column) && Number(item?.precision ?? -1) < 0 && !holdsText(item)
    ? patternDigits(column.viewformatter)
    : undefined

/** Whatever its column looks like, a text takes the choices of any drop-down. */
const holdsText = (item?: BodyItem) => holdsTexts(item) && item?.type !== 'flag'

function filterSettings(text: unknown, column: GridColumn, dataSets?: Row): Partial<FilterColumn> {
  const [kind, first = '', second = ''] = String(text ?? '').split('$')
  if (kind === '参照') return { dbtype: 'refer', f_reftype: first, f_retfield: second }
  // Designs may give names of their own, and some to fields that have none.
  if (cellForm(column, undefined, dataSets).kind === 'choice') {
    const named = pickedChoices(column, dataSets).map(({ value, label }) => ({ code: value, name: label }))
    return { dbtype: 'enum', f_enumstr: named.map((choice) => JSON.stringify(choice)).join(',') }
  }
  if (kind === '枚举') return { dbtype: 'enum', f_enumstr: first }
  return {}
}

export interface Choice {
  value: string
  label: string
}

export function fieldChoices(columns: readonly FilterColumn[]): Choice[] {
  const titleOf = columnTitles(columns)
  return columns.map((column) => ({ value: column.field, label: titleOf(column) || column.field }))
}

/** A choice is kept by its code: designers may change its name. What names none stays as it is. */
export function codeFor(value: unknown, column: FilterColumn | undefined): string {
  const text = textOf(value)
  const choices = enumChoices(column?.f_enumstr)
  const isCode = choices.some(({ value }) => value === text)
  return isCode ? text : (choiceNamed(text, choices)?.value ?? text)
}

/** The choices of an enumeration: records with `code` and `name`, one behind the other. */
export function enumChoices(text: string | undefined): Choice[] {
  if (!text) return []
  try {
    const records = parseRecord<{ code?: unknown; name?: unknown }[]>(`[${text}]`)
    return records.map(({ code, name }) => ({
      value: String(code ?? ''),
      label: getLang(String(name ?? '')),
    }))
  } catch (error) {
    console.error('枚举选项无法读取', text, error)
    return []
  }
}
