import { columnKind, columnKinds, type ColumnKindName } from '@common/fields/column-kinds'
import { is } from '@/components/designer/panel/conditions'
import { buttons, type Editor, type RowCondition } from '@/components/designer/panel/rows'

export const kind = (...names: ColumnKindName[]): RowCondition => is('coltype', ...names)
export const bound: RowCondition = (column) => columnKind(column).holds === 'data'
/** Bound columns that say themselves what their values are. */
export const typed: RowCondition = (column, panel) => bound(column, panel) && !columnKind(column).shows
export const link: RowCondition = (column) => !!columnKind(column).isLink
export const custom: RowCondition = (column) => columnKind(column).holds === 'parts'

/** What the columns of a grid may be, but for some kinds. */
export const kindChoices = (...others: ColumnKindName[]): Editor =>
  buttons(
    ...Object.entries(columnKinds).flatMap(([value, { name }]) =>
      (others as string[]).includes(value) ? [] : [[value, name] as const],
    ),
  )
