/*
 * Collects the controls and open grid cells of a design that still need a data set, and puts their
 * titles into one sentence, or gives "" when there are none. A control counts when it takes rows
 * without a source, when a shown settings row for its source is blank, or when it is an unbound
 * grid that no script names.
 */
import { isBlank } from '@common/blank'
import { isNamedIn } from '@common/data-set-names'
import type { ControlDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { findDesign } from '@/components/formitem/design'
import { textOf } from '@/lib/format/text'
import { takesRows } from '@/components/host/record/offered'
import { valueAt } from '../panel/conditions'
import { createPanel } from '../panel/create-panel'
import type { Designer } from './designer'
import { controlsIn, isGrid } from './tree'
import { textAbout } from './unstored-fields'

/**
 * The controls and cells that take their rows or choices from a data set, as a switch of theirs says, while none is chosen. Some
 * types say so themselves.
 */
export function unsetSourcesText(designer: Pick<Designer, 'kind' | 'controls'>): string {
  const { name, renderers } = designer.kind
  const offersNothing = (input: ControlDescriptor) =>
    takesRows(input) && isBlank(fieldOf(input).settings.datasource)

  function asksForSource(control: ControlDescriptor): boolean {
    const { panel } = createPanel(() => control, designer)
    const rows = findDesign(control.type, name)?.rows?.[name] ?? []
    // The path must end in a whole segment: `options.datasource` matches, `mydatasource` does not.
    // A row without `when` is passed over, as the missing call gives undefined.
    return rows.some(
      ({ path = '', when }) =>
        /(^|\.)datasource$/.test(path) && when?.(control, panel) && isBlank(valueAt(control, path)),
    )
  }
  // `lacks` is asked only where `unset` is missing or gives null or undefined; a plain false from
  // `unset` settles it.
  function saysItself(control: ControlDescriptor): boolean {
    const { unset, lacks } = renderers.find(control.type)
    return Boolean(unset?.(control) ?? lacks?.(control))
  }

  /** Scripts can fill one that they name. */
  const isEmptyGrid = (control: ControlDescriptor) =>
    isGrid(control) &&
    isBlank(control.datasource) &&
    !isNamedIn(designer.controls, textOf(control.name), [control])

  const controls = [...controlsIn(designer.controls.list)]
  // `controlsIn` yields a grid without its columns, so they are gathered here.
  const cells = controls.filter(isGrid).flatMap(({ cols = [] }) => cols)
  const found = [
    ...controls.filter(
      (control) =>
        !saysItself(control) && (offersNothing(control) || asksForSource(control) || isEmptyGrid(control)),
    ),
    ...cells.filter((cell) => fieldOf(cell).isOpen && offersNothing(cell)),
  ]
  return textAbout('{0} 没有选择数据源，不会有数据', found)
}
