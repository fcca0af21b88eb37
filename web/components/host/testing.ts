import { createApp, h, toRaw, type Component, type VNode } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { createHost, type AnyFeature } from './create-host'
import type { FormHost, Host } from './host'
import { enterItem, type PageItem } from './items'
import { openRecord, type OpenRecord } from './record/open-record'
import { provideHost } from './use-host'

// What the entry page gives every host.
const plain = { color: { normal: '', notnull: '', readonly: '' }, font: { size: '', bold: '' } }
Object.assign(window, { globalinfo: { label: plain, label_mobile: plain, formstyle: {} } })

/**
 * A host for a test, on a desktop: what every host has, the features to try, and in place of any member what the test
 * gives. It passes for a whole form; a member that nobody gave fails when it is called.
 */
export function fakeHost(features: readonly AnyFeature[], members: Partial<FormHost> = {}): FormHost {
  const host = createHost({ features: features as readonly [] }) as FormHost
  const given = { ismobile: false, editVoucher: toRaw(host).editVoucher ?? (() => undefined), ...members }
  // Computed members take no value.
  for (const name of Object.keys(given)) if (!(name in host.record)) Reflect.deleteProperty(host, name)
  return Object.assign(host, given)
}

/** Another record comes to the page. */
export function showNext(host: Host, start: Partial<OpenRecord> = {}): void {
  host.record = openRecord({ data: { ...toRaw(host.data) }, ...start })
}

/** A form for the tests of its controls: open for editing, without rules, and silent. */
export function formHost(members: Partial<FormHost> = {}): FormHost {
  return fakeHost([], {
    labelPosition: 'right',
    isapproving: false,
    formlock: false,
    rules: {},
    fieldErrors: {},
    inputControls: [],
    validateField: () => undefined,
    valueChanged: () => undefined,
    transLateValue: (value) => value,
    ...members,
  })
}

/** Has an item of the page hide some controls. */
export function hide(host: Host, hiddenControls: readonly ControlDescriptor[]): void {
  host.scope.run(() => enterItem(host, { hiddenControls } as PageItem))
}

/** Puts a component of the given set-up into the page, inside the host. */
export function place(host: Host, setup: () => () => VNode): HTMLElement {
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
export function show(host: Host, component: Component, props: object): HTMLElement {
  return place(host, () => () => h(component, props))
}
