import { onMounted, reactive, watch } from 'vue'
import { library } from '@/lib/scripts/library'
import type { Host } from '@/components/host'
import { unloadedLists } from '@/components/host/asked-lists'
import { enterItem } from '@/components/host/items'
import { needsAllRows } from '../control'
import type { Renderers } from '../renderers'
import { access } from './access'
import { needsEmptyText, valueAccessors, values } from './bindings'
import { changes } from './change'
import { cursor } from './cursor'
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
  ...[values, access, lists, look, changes, cursor].reduce<PropertyDescriptorMap>(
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
  enterItem(form, item)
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
  if (!item.control.framed || item.parentrow) return
  // At once: the mark may be taken away and set again in one step.
  watch(
    () => item.config.iscurrent,
    (isCurrent) => isCurrent && item.takeCursor(Boolean(item.fault)),
    { flush: 'sync' },
  )
}
