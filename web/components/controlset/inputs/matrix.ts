import type { PanelRow } from '@/components/designer/panel/rows'

/** The properties of inputs in the order of their panel, beside the types that have them. */
export type InputMatrix<Type extends string> = readonly (readonly [
  types: readonly Type[],
  rows: readonly PanelRow[],
])[]

/** For writing down who has a row: all types of a panel but the given ones. */
export const allButOf =
  <Type extends string>(types: readonly Type[]) =>
  (...others: Type[]): Type[] =>
    types.filter((type) => !others.includes(type))

/** The properties of an input; none for any other type. */
export const rowsIn =
  <Type extends string>(matrix: InputMatrix<Type>) =>
  (type: unknown): readonly PanelRow[] =>
    matrix.flatMap(([types, rows]) => (types.some((one) => one === type) ? rows : []))
