import type { GridColumn } from './design'

/**
 * What people call the columns of a list that doesn't show their upper headers: "1月 金额" and "2月 金额" where several have
 * the same title.
 */
export function columnTitles(
  listed: readonly GridColumn[],
  translate: (text: string) => string = (text) => text,
): (column: GridColumn) => string {
  const textOf = (title: unknown) => String(title ?? '')
  const isShared = ({ label, parentlabel }: GridColumn) =>
    listed.some(
      (other) => textOf(other.label) === textOf(label) && textOf(other.parentlabel) !== textOf(parentlabel),
    )
  return (column) =>
    [isShared(column) && column.parentlabel, column.label]
      .flatMap((text) => (text ? translate(textOf(text)) : []))
      .join(' ')
}
