import { toRaw } from 'vue'
import { isBlank } from '@common/blank'
import { childLists, isOff, type ControlDescriptor } from '@common/design'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'

const groups = ['items', 'cols', 'headeritems', 'asideitems', 'mainitems'] as const

/** Every group of children, where `childLists` gives `items` alone when a control has them. */
export function allGroups(control: ControlDescriptor): ControlDescriptor[][] {
  return groups.flatMap((group) => (Array.isArray(control[group]) ? [control[group]] : []))
}

/** Goes into every group of children, where `walkControls` enters `items` alone when a control has them. */
export function* walkAllGroups(controls: readonly ControlDescriptor[]): Generator<ControlDescriptor> {
  for (const control of controls) {
    yield control
    for (const children of allGroups(control)) yield* walkAllGroups(children)
  }
}

/** Pages have it under two names. */
export const isGrid = ({ type }: ControlDescriptor): boolean => type === 'table' || type === 'tableview'

/** The controls of a list and of what stands in them, but no columns of grids. */
export function* controlsIn(list: readonly ControlDescriptor[]): Generator<ControlDescriptor> {
  for (const control of list) {
    yield control
    if (!isGrid(control)) for (const children of childLists(control)) yield* controlsIn(children)
  }
}

/** What groups of buttons draw. Anything else can be dropped into one, and nobody sees it there. */
export const isGroupButton = ({ type }: ControlDescriptor): boolean =>
  ['button', 'dropdownbtn', 'searchbutton'].includes(type ?? '')

/** Nobody sees it unless a script shows it: a condition decides in place of the switch. */
export const isHidden = ({ visible, visibleformula }: ControlDescriptor): boolean =>
  isBlank(visibleformula) && !isBlank(visible) && isOff(visible)

/** What a message calls a control or a column: a button has its words on it. */
export const titleOf = ({ text, title, label, name, field, type }: ControlDescriptor): string =>
  (type === 'button' && textOf(text)) || title || textOf(label) || name || field || type || ''

/** The wanted controls in the order of the tree, without those that stand inside another wanted one. */
export function findOutermost(
  controls: readonly ControlDescriptor[],
  isWanted: (control: ControlDescriptor) => boolean,
  childrenOf = childLists,
): ControlDescriptor[] {
  return controls.flatMap((control) =>
    isWanted(control)
      ? [control]
      : childrenOf(control).flatMap((children) => findOutermost(children, isWanted, childrenOf)),
  )
}

export function placeIn(list: readonly ControlDescriptor[], control: ControlDescriptor): number {
  return list.findIndex((other) => toRaw(other) === toRaw(control))
}

/** It says what goes along: after a removal the container is selected, and the next press of the key is about all that it holds. */
export const removalQuestion = (control: ControlDescriptor, question: string): string =>
  holdsControls(control) ? `${getLang(question)}\n${getLang('其中的控件会一起删除')}` : getLang(question)

/** Other controls would go with it. What a grid holds are its columns. */
export function holdsControls(control: ControlDescriptor): boolean {
  return (
    !control.type?.startsWith('table') &&
    childLists(control).some((children) => children.some((child) => child.type || holdsControls(child)))
  )
}

/** The controls and columns from the top down to one control, which is the last; none when it isn't there. */
export function pathTo(controls: readonly ControlDescriptor[], wanted: object): ControlDescriptor[] {
  for (const control of controls) {
    if (toRaw(control) === toRaw(wanted)) return [control]
    for (const children of allGroups(control)) {
      const path = pathTo(children, wanted)
      if (path.length) return [control, ...path]
    }
  }
  return []
}

/** For what can't stand on the page itself: the first empty column of a row, else its last one. */
export function roomIn(row: ControlDescriptor | undefined): ControlDescriptor[] | undefined {
  const column = row?.cols?.find(({ items }) => !items?.length) ?? row?.cols?.at(-1)
  return column && (column.items ??= [])
}
