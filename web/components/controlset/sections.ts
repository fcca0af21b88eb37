/*
 * Picks the settings rows and the events for the selected record. The form has fixed lists of
 * both. A control gets the common rows first, then those of its design for this designer, then
 * those for its type.
 */
import type { DesignerName } from '@/components/designer/core/control-design'
import type { EventRow, PanelRow, Target } from '@/components/designer/panel/rows'
import { findDesign } from '@/components/formitem/design'
import { textOf } from '@/lib/format/text'
import { controlRows } from './control-rows'
import { formEvents } from './form/events'
import { formRows } from './form/rows'
import { inputRows } from './inputs/rows'

/** The settings of the whole form stand where a control is selected otherwise. */
export const isForm = ({ type }: Target) => type === 'form'

export function rowsOf(selected: Target, designer: DesignerName): readonly PanelRow[] {
  if (isForm(selected)) return formRows
  const own = findDesign(textOf(selected.type))?.rows?.[designer] ?? []
  return [...controlRows, ...own, ...inputRows(selected.type)]
}

/**
 * A type without a design, or without events for this designer, gives an empty list.
 */
export function eventsOf(selected: Target, designer: DesignerName): readonly EventRow[] {
  if (isForm(selected)) return formEvents
  return findDesign(textOf(selected.type))?.events?.[designer] ?? []
}
