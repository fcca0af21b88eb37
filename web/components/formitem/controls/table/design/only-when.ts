import { all } from '@/components/designer/panel/conditions'
import type { PanelRow, RowCondition } from '@/components/designer/panel/rows'

/** Rows that share a condition, beside their own. */
export const onlyWhen = (condition: RowCondition, rows: readonly PanelRow[]): PanelRow[] =>
  rows.map((row) => ({ ...row, when: row.when ? all(condition, row.when) : condition }))
