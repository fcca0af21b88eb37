import type { ControlDescriptor } from '@common/design'
import { inject, provide, type InjectionKey } from 'vue'
import type { ControlDefinition } from './control'
import { itemPrototype } from './item/create-item'
import type { FormItem } from './item/item'
import { formItems } from './item/set-up'

/**
 * What a kind of page can draw: the types of its controls, and what it does with their items. No member of the host: a
 * portal part on a form has other renderers than the form around it.
 */
export interface Renderers {
  find(type?: string): ControlDefinition
  /** The same with other or more types, and perhaps with other members of its items or other steps. */
  with(types: readonly ControlDefinition[], members?: ItemMembers, items?: ItemSteps): Renderers
  readonly items: ItemSteps
  /** What its items have in common. */
  readonly itemPrototype: object
}

/** Members that all items of a page have in place of a form's, such as the style of the outer box. */
export type ItemMembers = Partial<FormItem> & ThisType<FormItem>

/** What a kind of page does with each of its items, whatever the type. */
export interface ItemSteps {
  /** What the first drawing shows already. */
  prepare?(item: FormItem): void
  /** What has to be done once the item stands in the page: its checks and its scripts. */
  setUp(item: FormItem): void
  /** An input that keeps nothing: it has no field, which its designer is told. */
  isUnbound?(config: ControlDescriptor, control: ControlDefinition): boolean
}

export interface RendererOptions {
  types: readonly ControlDefinition[]
  /** What is drawn for a type that nobody knows. */
  unknown: ControlDefinition
  /** Without them, what forms do. */
  items?: ItemSteps
  members?: ItemMembers
}

export function createRenderers(options: RendererOptions): Renderers {
  return derive({ items: formItems, ...options }, itemPrototype)
}

function derive(
  { types, unknown, items, members = {} }: RendererOptions & { items: ItemSteps },
  common: object,
): Renderers {
  const byType = new Map(types.map((control) => [control.type, control]))
  const own = Object.create(common, Object.getOwnPropertyDescriptors(members)) as object
  return {
    find: (type = '') => byType.get(type) ?? unknown,
    with: (more, otherMembers, otherItems = items) =>
      derive({ types: [...types, ...more], unknown, items: otherItems, members: otherMembers }, own),
    items,
    itemPrototype: own,
  }
}

const renderersKey: InjectionKey<Renderers> = Symbol('renderers')

/** For the component that shows a page, beside `provideHost`. */
export function provideRenderers(renderers: Renderers): void {
  provide(renderersKey, renderers)
}

export function useRenderers(): Renderers {
  const renderers = inject(renderersKey, undefined)
  if (!renderers) throw new Error('A form item needs renderers around it')
  return renderers
}
