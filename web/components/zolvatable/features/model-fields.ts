import { msg } from '@/lib/messages'
import { textOf } from '@/lib/format/text'
import type { GridFeature } from '../grid'

export interface ModelField {
  field: string
  title: string
}

export interface ModelFields {
  /** Points a column at another field, which takes over the values. */
  renameColField(field: string, target: ModelField): void
}

export const modelFields: GridFeature<ModelFields> = (grid) => ({
  renameColField(field, target) {
    if (grid.colobj[target.field]) return msg('当前列已存在', 4)
    const column = grid.colobj[field]
    if (!column) return
    grid.commitCell()
    for (const row of grid.boundRows) {
      row[target.field] = row[field]
      row[field] = null
    }
    // It would keep every row out, and have no header left to be reset in.
    if (grid.filterdata[field]) grid.resetChange({ type: field })
    column.field = target.field
    const [title = ''] = textOf(column.label).split('>')
    column.label = `${title}>${target.title}`
  },
})
