import type { ControlDescriptor } from '@common/design'
import { textOf } from '@/lib/format/text'
import { findUnstored, unstoredText } from '../core/unstored-fields'
import type { Panel } from './panel'

/** Warnings of editors: what is entered into these fields is not saved. */

/** For the field of the selected control. */
export function unstoredInput(_field: unknown, { config, form, datasource }: Panel): string {
  // What stands around it tells whether it edits the head or a row.
  const found = findUnstored(form.controls.list, datasource)
  return unstoredText(found.filter((control) => control === config))
}

/** For the data set of the selected grid: the fields of all its columns. */
export const unstoredColumns = (_source: unknown, panel: Panel) => inGrid(panel.config, panel)

/** For the field of one of its columns, which is edited as a copy. */
export const unstoredColumn = (field: unknown, panel: Panel) =>
  inGrid({ ...panel.config, cols: [{ field: textOf(field) }] }, panel)

function inGrid(grid: ControlDescriptor, { datasource }: Panel): string {
  return unstoredText(findUnstored([grid], datasource))
}
