/*
 * Picks the calendars, trees and grids of a form whose settings let people change what they see,
 * while no script hears a calendar's change or the page may not keep that of a tree or grid.
 * Columns are looked at only through their grid, since `controlsIn` leaves them out.
 */
import { isOn, type ControlDescriptor, type FormDesign } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { shows } from '@/components/host/bodies'
import { hears, mayKeepChanges } from '@/components/host/kept-changes'
import type { DataSource } from './data-source'
import { controlsIn } from './tree'

/**
 * The controls that let people change what no record holds: it stands there until the page is opened again, unless a script
 * stores it.
 */
export function withUnkeptChanges(
  design: FormDesign,
  dataSources: readonly DataSource[],
): ControlDescriptor[] {
  const lists = dataSources.filter(({ type }) => type === 'datalist' || type === 'userdef')

  return [...controlsIn(design.list)].filter((control) => {
    const { type, options, cols = [] } = control
    switch (type) {
      case 'calendar':
        // Each switch needs its own event: with both on and just `eventdragevent` heard, the
        // calendar is still picked for its resizing.
        return (
          (isOn(control.alloweventmove) && !hears(control, 'eventdragevent')) ||
          (isOn(control.alloweventresize) && !hears(control, 'eventresize'))
        )
      case 'tree':
        return isOn(options?.allowdrag) && !mayKeepChanges(control, design)
      case 'table':
        return (
          (isOn(control.addrow) || cols.some((column) => fieldOf(column).isOpen)) &&
          lists.some(({ sourcecode }) => shows(control, sourcecode)) &&
          !mayKeepChanges(control, design)
        )
      default:
        return false
    }
  })
}
