import { createApp, h, shallowReactive, useId, type Component, type VNode } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { provideHost, type FormHost, type HostFeature } from '@/components/host'
import { fakeHost } from '@/components/host/testing'
import { findControl } from '../registry'
import { createItem } from './create-item'
import type { FormItem, ItemProps } from './item'

const plain = { color: { normal: '', notnull: '', readonly: '' }, font: { size: '', bold: '' } }
Object.assign(window, { globalinfo: { label: plain, label_mobile: plain, formstyle: {} } })

/** A form for the tests of its items: open for editing, without rules, and silent. */
export function formHost(members: Partial<FormHost> = {}): FormHost {
  const quiet: Partial<FormHost> = {
    ismobile: false,
    labelPosition: 'right',
    isapproving: false,
    formlock: false,
    rules: {},
    fieldErrors: {},
    inputControls: [],
    validateField: () => undefined,
    valueChanged: () => undefined,
    transLateValue: (value) => value,
    setButtonName: () => undefined,
    markDrawn: () => undefined,
  }
  const feature: HostFeature<object> = () => ({ ...quiet, ...members })
  return fakeHost([feature])
}

/** Puts a component of the given set-up into the page, inside the host. */
function place(host: FormHost, setup: () => () => VNode): HTMLElement {
  const page = document.createElement('div')
  document.body.append(page)
  const component = {
    setup() {
      provideHost(host)
      return setup()
    },
  }
  createApp(component).mount(page)
  return page
}

/** Shows a component inside a host and gives the element around it. */
export function show(host: FormHost, component: Component, props: object): HTMLElement {
  return place(host, () => () => h(component, props))
}

/** An item that stands in its host, without anything drawn. */
export function itemOf(host: FormHost, config: ControlDescriptor, given: Partial<ItemProps> = {}): FormItem {
  const { data: formdata, filterdata, remotedata } = host
  const props = shallowReactive({ config, formdata, filterdata, remotedata, ...given })
  const made: FormItem[] = []
  place(host, () => {
    made.push(createItem(props, { form: host, control: findControl(config.type), id: useId() }))
    return () => h('div')
  })
  const [item] = made
  if (!item) throw new Error('The item was not made')
  return item
}
