import { isOn, type GridColumn, type TableDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { asText } from '@common/heard'
import { say } from '@common/sentence'
import type { SheetHead } from '@common/sheet'
import type { FieldInfo } from '@common/wire/import-fields'
import { getLang } from '@/lib/translation'

/** What users fill in: the template has these columns, and they tell how a sheet's header is built. */
export function exportedColumns({ cols }: TableDescriptor, fields: readonly FieldInfo[]): GridColumn[] {
  const known = new Set(fields.map(({ cfieldname }) => cfieldname))
  return cols.filter(
    (column) =>
      known.has(column.field ?? '') &&
      isOn(column.visible ?? true) &&
      isOn(column.editable) &&
      fieldOf(column).holds !== 'file',
  )
}

export const labelOf = ({ label }: GridColumn) => (label ?? '').trim()
export const parentOf = ({ parentlabel }: GridColumn) => (parentlabel ?? '').trim()

/** Labels that begin so are kept for the sheets' own use. */
export function labelFault(columns: readonly GridColumn[]): string {
  for (const column of columns) {
    if (labelOf(column).startsWith('_')) return asText(say`列名 [${labelOf(column)}] 不允许以下划线开头`)
    if (parentOf(column).startsWith('_')) return asText(say`父列名 [${parentOf(column)}] 不允许以下划线开头`)
  }
  return ''
}

const requiredFill = '55B54E'
const titleSize = 10
/** In pixels, as programs have it. */
const defaultWidth = 64

/** One row of labels, and above it one of the upper headers when any column has one. */
export function gridSheet(name: string, columns: readonly GridColumn[]): SheetHead {
  const labels = columns.map((column) => getLang(labelOf(column)))
  const parents = columns.map((column) => getLang(parentOf(column)))
  const isDouble = parents.some(Boolean)
  return {
    name,
    titles: isDouble ? [parents, labels] : [labels],
    titleSize,
    merges: isDouble ? equalRuns(parents) : [],
    widths: columns.map(({ width }) => Number.parseFloat(String(width)) / 1.5 || defaultWidth),
    entry: columns.map(({ allownull }) => (allownull === true ? {} : { fill: requiredFill })),
  }
}

/** For a body that no grid shows. */
export function fieldSheet(name: string, fields: readonly FieldInfo[]): SheetHead {
  const titles = [fields.map(({ cdescription }) => getLang(cdescription))]
  return { name, titles, titleSize, merges: [], widths: fields.map(() => defaultWidth) }
}

/** Neighbours with the same text, two or more. */
function equalRuns(texts: readonly string[]): { from: number; to: number }[] {
  const runs: { from: number; to: number }[] = []
  for (let from = 0, to = 0; from < texts.length; from = ++to) {
    while (to + 1 < texts.length && texts[to + 1] === texts[from]) to++
    if (texts[from] && to > from) runs.push({ from, to })
  }
  return runs
}
