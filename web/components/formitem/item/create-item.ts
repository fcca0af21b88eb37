import { nextTick, onMounted, reactive, watch } from 'vue'
import { fieldOf } from '@common/fields/field'
import { library } from '@/lib/scripts/library'
import type { Host } from '@/components/host'
import { unloadedLists } from '@/components/host/asked-lists'
import { followLineItem, frameId } from '@/components/host/cursor'
import { followHidden, followHiddenInLine } from '@/components/host/on-page'
import { needsAllRows } from '../control'
import type { Renderers } from '../renderers'
import { access } from './access'
import { needsEmptyText, valueAccessors, values } from './bindings'
import { changes } from './change'
import type { FormItem, ItemProps, ItemState } from './item'
import { lists } from './lists'
import { look } from './look'
import { addScripts } from './scripts'

const givenNames = [
  'config',
  'formdata',
  'filterdata',
  'remotedata',
  'formlock',
  'parentrow',
  'dialog',
  'fixedshow',
  'bdev',
] as const satisfies readonly (keyof ItemProps)[]

/** What an item edits when nobody says otherwise. */
const usual: { [Name in keyof ItemProps]?: (item: FormItem) => ItemProps[Name] } = {
  formdata: ({ form }) => form.data,
  filterdata: ({ form, parentrow }) => (parentrow ? undefined : form.filterdata),
  remotedata: ({ form }) => form.remotedata,
}

/** What an item was given is read where it stands, since it changes with the item's parent. */
const given: PropertyDescriptorMap & ThisType<FormItem> = Object.fromEntries(
  givenNames.map((name) => [
    name,
    {
      get(this: FormItem) {
        return this.given[name] ?? usual[name]?.(this)
      },
    },
  ]),
)

/** What all items have. Pages may replace some of it. */
export const itemPrototype = Object.create(library, {
  ...given,
  ...valueAccessors,
  ...[values, access, lists, look, changes].reduce<PropertyDescriptorMap>(
    (all, members) => ({ ...all, ...Object.getOwnPropertyDescriptors(members) }),
    {},
  ),
}) as object

/** Makes the item of a component that is being set up. */
export function createItem(
  props: Readonly<ItemProps>,
  { form, part = null, renderers, id }: { form: Host; part?: Host | null; renderers: Renderers; id: string },
): FormItem {
  const control = renderers.find(props.config.type)
  const state: ItemState = {
    given: props,
    form,
    parent: form,
    part,
    control,
    id,
    currentitem: {},
    searchoptions: [],
    isSearching: false,
    btnstate: {},
    progressVisible: false,
  }
  const plain: object = Object.assign(Object.create(renderers.itemPrototype) as object, state)
  const item = reactive(plain) as FormItem
  if (control.members) Object.defineProperties(item, Object.getOwnPropertyDescriptors(control.members(item)))
  if (control.entryEvents) {
    for (const [index, entry] of (props.config.cols ?? []).entries())
      addScripts(item, control.entryEvents, entry, { item: entry, index })
  }
  renderers.items.prepare?.(item)
  control.created?.(item)
  if (props.config.field) follow(item)
  if (!props.bdev && (props.config.datasource || props.config.options?.datasource)) loadLists(item)
  const hidden = () => (item.isShown ? (control.hides?.(item) ?? []) : [item.config])
  if (!props.parentrow) followHidden(form, hidden)
  else
    followHiddenInLine(form, {
      get formdata() {
        return item.formdata
      },
      get hidden() {
        return hidden()
      },
    })
  onMounted(() => renderers.items.setUp(item))
  return item
}

/** Lists that no grid shows are loaded for whoever draws them. The data sets may come after the control. */
function loadLists({ config, control, form, part }: FormItem): void {
  const isWhole = needsAllRows(control, config)
  const hosts = part ? [part, form] : [form]
  watch(
    () => hosts.flatMap((host) => unloadedLists(host, config).map((list) => ({ host, list }))),
    (unloaded) => unloaded.forEach(({ host, list }) => host.drawList(list, isWhole)),
    { immediate: true },
  )
}

/** Several elements may share a frame: then the first one that takes the keyboard. */
function inputOf({ id }: FormItem): HTMLElement | null {
  const frame = document.getElementById(frameId(id))
  const parts = '.content :is(input, button, [contenteditable], [tabindex="0"])'
  return document.getElementById(id) ?? frame?.querySelector<HTMLElement>(parts) ?? frame
}

function goTo(item: FormItem, stopsSave: boolean): void {
  const input = inputOf(item)
  // A phone's keyboard would cover the page; only what stops a save is worth a jump.
  if (!item.ismobile) {
    input?.focus()
    // As with the Tab key, what is typed next takes the place of the value.
    if (input instanceof HTMLInputElement) input.select()
  }
  if (stopsSave && document.activeElement !== input) input?.scrollIntoView({ block: 'center' })
}

function follow(item: FormItem): void {
  if (needsEmptyText(item)) {
    const field = item.config.field ?? ''
    watch(
      () => item.target[field] ?? null,
      (value) => {
        if (value === null) item.target[field] = ''
      },
      { immediate: true },
    )
  }
  if (!item.control.framed) return
  const takeCursor = (stopsSave: boolean, isMeant = () => true) => {
    if (!stopsSave && !fieldOf(item.config).takesCursor) return
    goTo(item, stopsSave)
    if (!stopsSave) return
    // Closed cards, tabs and panels around it open themselves.
    document.getElementById(frameId(item.id))?.dispatchEvent(new Event('reveal', { bubbles: true }))
    void nextTick(() => isMeant() && goTo(item, stopsSave))
  }
  if (item.parentrow) return followLineItem(item.form, { item, takeCursor })
  // At once: the mark may be taken away and set again in one step.
  watch(
    () => item.config.iscurrent,
    (isCurrent) => isCurrent && takeCursor(Boolean(item.fault), () => Boolean(item.config.iscurrent)),
    { flush: 'sync' },
  )
}
