/*
 * Lists the scripts that a design stores, each with the title of its owner. It pairs each object
 * that can hold scripts with the events that may be stored there, and `storedScripts` picks out
 * those that are. The form comes first, then its watches, then the controls, each followed by its
 * columns if it is a grid.
 */
import { recordsIn, type ControlDescriptor, type FormDesign } from '@common/design'
import { labelClick, visibleFormula } from '@/components/formitem/item/events'
import type { Renderers } from '@/components/formitem/renderers'
import {
  beforeInitEvent,
  earlyFormEvents,
  laterFormEvents,
  scanEvent,
  watchEvent,
} from '@/components/host/events'
import { columnCellStyle, columnReferClick, columnVisible, gridEvents } from '@/components/zolvatable/events'
import { storedScripts, type EventScript, type StoredScript } from '@/lib/scripts/events'
import { getLang } from '@/lib/translation'
import { controlsIn, isGrid, titleOf } from './tree'

/**
 * The events whose scripts stand in the settings of the form itself.
 */
const formEvents = [beforeInitEvent, ...earlyFormEvents, ...laterFormEvents, scanEvent]

/** A script of a design, with what its designer calls the control or column that has it. */
export interface DesignScript extends StoredScript {
  owner: string
}

export function scriptsIn({ form, list }: FormDesign, find: Renderers['find']): DesignScript[] {
  // A column may have no `options`; it is then read as an empty object.
  const of = (owner: string, events: readonly EventScript[], settings: object = {}) =>
    storedScripts(events, settings).map((script) => ({ ...script, owner }))
  // The scripts of a column stand in two places: the click on a reference is in its `options`, the
  // others are in the column itself.
  const ofColumn = (column: ControlDescriptor) => [
    ...of(titleOf(column), [columnVisible, columnCellStyle], column),
    ...of(titleOf(column), [columnReferClick], column.options),
  ]
  const ofControl = (control: ControlDescriptor) => {
    // The events that any control may have, those that its type brings, and those of grids.
    const own = [
      visibleFormula,
      labelClick,
      ...(find(control.type).events ?? []),
      ...(isGrid(control) ? gridEvents : []),
    ]
    // Only the `cols` of a grid are read as columns.
    const columns = isGrid(control) ? (control.cols ?? []) : []
    return [...of(titleOf(control), own, control), ...columns.flatMap(ofColumn)]
  }
  // Scripts of watches are given to the form as well, as a watch has no title of its own here.
  const formTitle = getLang('窗体')
  return [
    ...of(formTitle, formEvents, form),
    ...recordsIn<object>(form.watchs).flatMap((watched) => of(formTitle, [watchEvent], watched)),
    ...[...controlsIn(list)].flatMap(ofControl),
  ]
}

/** Whether the script decides if its owner is shown. */
export const isVisibility = ({ event }: StoredScript): boolean => event.key === visibleFormula.key
