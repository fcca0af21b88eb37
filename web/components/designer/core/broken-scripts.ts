/*
 * Collects the titles of everything in a design whose scripts can't be read. It checks the form,
 * each control that the tree yields and the columns of tables, each against the events that apply
 * to it, and returns the form's title first.
 */
import type { ControlDescriptor, FormDesign } from '@common/design'
import { labelClick, visibleFormula } from '@/components/formitem/item/events'
import type { Renderers } from '@/components/formitem/renderers'
import { beforeInitEvent, earlyFormEvents, laterFormEvents, scanEvent } from '@/components/host/events'
import { columnCellStyle, columnReferClick, columnVisible, gridEvents } from '@/components/zolvatable/events'
import { hasBrokenScript } from '@/lib/scripts/events'
import { getLang } from '@/lib/translation'
import { controlsIn, titleOf } from './tree'

const formEvents = [beforeInitEvent, ...earlyFormEvents, ...laterFormEvents, scanEvent]

/** The controls and columns of a design, and the form itself, that have a script which can't be read. */
export function withBrokenScripts({ form, list }: FormDesign, find: Renderers['find']): string[] {
  function isBroken(control: ControlDescriptor): boolean {
    const { events = [] } = find(control.type)
    // Tables are checked for the grid's events on top of those their renderer names.
    const ofGrids = control.type === 'table' ? gridEvents : []
    return hasBrokenScript([visibleFormula, labelClick, ...events, ...ofGrids], control)
  }
  // The click script of a column is looked up in its options, the other two on the column itself.
  const isBrokenColumn = (column: ControlDescriptor) =>
    hasBrokenScript([columnVisible, columnCellStyle], column) ||
    hasBrokenScript([columnReferClick], column.options ?? {})

  // A broken table stands before its own broken columns, and several broken scripts in one control
  // still give one entry.
  const found = [...controlsIn(list)].flatMap((control) => [
    ...(isBroken(control) ? [control] : []),
    ...(control.type === 'table' ? (control.cols ?? []).filter(isBrokenColumn) : []),
  ])
  return [...(hasBrokenScript(formEvents, form) ? [getLang('窗体')] : []), ...found.map(titleOf)]
}
