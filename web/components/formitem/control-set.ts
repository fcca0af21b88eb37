import { inject, provide, type InjectionKey } from 'vue'
import type { ControlDefinition } from './control'
import { itemPrototype } from './item/create-item'
import type { FormItem } from './item/item'
import { formItems } from './item/set-up'

/**
 * The types of controls that a kind of page knows, and what it does otherwise. No member of the host: a portal part on a
 * form draws with another set than the form around it.
 */
export interface ControlSet {
  find(type?: string): ControlDefinition
  /** The same with other or more types, and perhaps with other members of its items or other steps. */
  with(types: readonly ControlDefinition[], members?: ItemMembers, items?: ItemSteps): ControlSet
  readonly items: ItemSteps
  /** What its items have in common. */
  readonly itemPrototype: object
}

/** Members that all items of a set have in place of a form's, such as the style of the outer box. */
export type ItemMembers = Partial<FormItem> & ThisType<FormItem>

/** What a kind of page does with each of its items, whatever the type. */
export interface ItemSteps {
  /** What the first drawing shows already. */
  prepare?(item: FormItem): void
  /** What has to be done once the item stands in the page: its checks and its scripts. */
  setUp(item: FormItem): void
}

export interface ControlSetOptions {
  types: readonly ControlDefinition[]
  /** What is drawn for a type that nobody knows. */
  unknown: ControlDefinition
  /** Without them, what forms do. */
  items?: ItemSteps
  members?: ItemMembers
}

export function controlSet(options: ControlSetOptions): ControlSet {
  return makeSet({ items: formItems, ...options }, itemPrototype)
}

function makeSet(
  { types, unknown, items, members = {} }: ControlSetOptions & { items: ItemSteps },
  common: object,
): ControlSet {
  const byType = new Map(types.map((control) => [control.type, control]))
  const own = Object.create(common, Object.getOwnPropertyDescriptors(members)) as object
  return {
    find: (type = '') => byType.get(type) ?? unknown,
    with: (more, otherMembers, otherItems = items) =>
      makeSet({ types: [...types, ...more], unknown, items: otherItems, members: otherMembers }, own),
    items,
    itemPrototype: own,
  }
}

const controlsKey: InjectionKey<ControlSet> = Symbol('controls')

/** For the component that shows a page, beside `provideHost`. */
export function provideControls(set: ControlSet): void {
  provide(controlsKey, set)
}

export function useControls(): ControlSet {
  const set = inject(controlsKey, undefined)
  if (!set) throw new Error('A form item needs a set of controls around it')
  return set
}
