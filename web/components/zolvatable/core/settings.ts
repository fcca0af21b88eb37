import type { GridColumn } from '@common/design'
import { valueKind } from '@common/fields/value-kinds'
import { writtenDates } from '@common/written'
import { textOf } from '@/lib/format/text'

/** A script or an outside handler says no with false, 0, "0" or the empty text. No answer is no refusal. */
export function refuses(answer: unknown): boolean {
  return answer !== undefined && answer !== null && Number(answer) === 0 && typeof answer !== 'object'
}

/** How a column shows its dates or times. */
export const datePattern = (column: GridColumn): string =>
  textOf(column.viewformatter) || (valueKind(column).pattern ?? writtenDates.date)
