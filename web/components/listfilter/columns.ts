import { isOn, type GridColumn } from '@common/design'
import { parseRecord } from '@common/record-text'
import { getLang } from '@/lib/translation'
import type { RowSource } from '@/components/host'

/** A column that its list can be filtered by. */
export interface FilterColumn extends GridColumn {
  field: string
  dbtype?: string
  /** Of a reference: its type, and the column whose value is taken. */
  f_reftype?: string
  f_retfield?: string
  /** Of an enumeration: its choices as text. */
  f_enumstr?: string
}

interface ColumnRule {
  needsLabel: boolean
  /** Where the data source says what its fields refer to. */
  kinds: 'fields' | 'items1'
}

export function filterColumns(
  columns: readonly GridColumn[],
  source: RowSource | undefined,
  { needsLabel, kinds, onlydisplay }: ColumnRule & { onlydisplay: unknown },
): FilterColumn[] {
  const known = (source?.fields ? source[kinds] : undefined) as Record<string, unknown> | undefined
  return columns.flatMap((column) => {
    const { coltype, field, label, visible } = column
    if (coltype || !field || (needsLabel && !label) || (isOn(onlydisplay) && !visible)) return []
    return { ...column, field, ...kindOf(known?.[field]) }
  })
}

function kindOf(text: unknown): Partial<FilterColumn> {
  const [kind, first = '', second = ''] = String(text ?? '').split('$')
  if (kind === '参照') return { dbtype: 'refer', f_reftype: first, f_retfield: second }
  if (kind === '枚举') return { dbtype: 'enum', f_enumstr: first }
  return {}
}

export interface Choice {
  value: string
  label: string
}

export const fieldChoices = (columns: readonly FilterColumn[]): Choice[] =>
  columns.map(({ field, label }) => ({ value: field, label: label || field }))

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
