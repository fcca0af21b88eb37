/*
 * Puts form items into a host for tests, either as a bare object or drawn by a component.
 */
import { h, shallowReactive, useId, type Component } from 'vue'
import type { ControlDescriptor } from '@common/design'
import type { Host } from '@/components/host'
import { place } from '@/components/host/testing'
import { formRenderers } from '../form-renderers'
import { provideRenderers } from '../renderers'
import { createItem } from './create-item'
import type { FormItem, ItemProps } from './item'

/** An item that stands in its host, without anything drawn. */
export function itemOf(host: Host, config: ControlDescriptor, given: Partial<ItemProps> = {}): FormItem {
  const { data: formdata, filterdata, remotedata } = host
  // `given` is spread last, so a test can replace the config or any data taken from the host.
  const props = shallowReactive({ config, formdata, filterdata, remotedata, ...given })
  const made: FormItem[] = []
  place(host, () => {
    // `useId` needs a component instance, so the item is made inside the callback and handed out
    // through the array, which must be filled before `place` returns.
    made.push(createItem(props, { form: host, renderers: formRenderers, id: useId() }))
    return () => h('div')
  })
  const [item] = made
  if (!item) throw new Error('The item was not made')
  return item
}

/** Shows a component that draws items inside a host. */
export function show(
  host: Host,
  component: Component,
  props: object,
  renderers = formRenderers,
): HTMLElement {
  return place(host, () => {
    provideRenderers(renderers)
    return () => h(component, props)
  })
}
