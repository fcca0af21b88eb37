import { toast } from '@/lib/messages'
import { textOf } from '@/lib/format/text'
import type { Grid, GridFeature } from '../grid'

export interface ModelField {
  field: string
  title: string
}

export interface SourceField extends ModelField {
  /** The host's item: a record, or just a title. */
  label: unknown
}

/** The fields of the data source, shown or not. Those of a query are known by its rows. */
export function sourceFields({ rowSource, boundRows: [row = {}] }: Grid): SourceField[] {
  const found = Object.keys(row).filter((field) => !/^(sys|zolva)_/.test(field))
  const items: Record<string, unknown> =
    rowSource?.items ?? Object.fromEntries(found.map((field) => [field, '']))
  return Object.entries(items).map(([field, label]) => {
    const title = label && typeof label === 'object' ? (label as { title?: unknown }).title : label
    return { field, label, title: textOf(title) }
  })
}

export interface FieldRenaming {
  /** Points a column at another field, which takes over the values. */
  renameColField(field: string, target: ModelField): void
}

export const fieldRenaming: GridFeature<FieldRenaming> = (grid) => ({
  renameColField(field, target) {
    if (grid.columnsByField[target.field]) return toast.warning('当前列已存在')
    const column = grid.columnsByField[field]
    if (!column) return
    grid.commitCell()
    const pointed = grid.props.pointcolumn?.(field, target)
    for (const row of pointed ? [] : grid.boundRows) {
      row[target.field] = row[field]
      row[field] = null
    }
    // It would keep every row out, and have no header left to be reset in.
    if (grid.headerFilters[field]) grid.resetChange({ type: field })
    column.field = target.field
    const [title = ''] = textOf(column.label).split('>')
    column.label = `${title}>${target.title}`
    Object.assign(column, pointed)
  },
})
