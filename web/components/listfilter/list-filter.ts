import { computed, reactive, type ComputedRef } from 'vue'
import { isOn, type ControlDescriptor, type GridColumn } from '@common/design'
import { compileEvents } from '@/lib/scripts/events'
import { library, type Library } from '@/lib/scripts/library'
import { sourceOf, type Host, type Row, type RowSource } from '@/components/host'
import { refuses } from '@/components/zolvatable'
import { filterColumns, type FilterColumn } from './columns'
import { comparetext, contains, defaultValues } from './comparisons'
import { conditions, type Conditions } from './conditions'
import { filterEvents } from './events'
import { references, type References } from './references'
import { solutions, type Solutions } from './solutions'

export interface FilterProps {
  config: ControlDescriptor
  /** On a designer's canvas. */
  bdev?: boolean
  /** What was typed into the reference field that opened this form. */
  filterval?: string | undefined
}

/** In what the controls that filter a list differ. */
export interface FilterVariant {
  /** Columns without a caption are not offered. */
  needsLabel: boolean
  /** Where the kinds of fields are read. */
  kinds: 'fields' | 'items1'
  /** The list's own fields, by name. */
  ownFields(source: RowSource, isRefer: boolean): unknown
  /** The kind of a condition on a column that is no reference and no enumeration. */
  kindOf(viewtype: string): string
  trimsValues: boolean
}

/** A grid or card. */
type FilteredList = ControlDescriptor & { name?: string }

export interface FilterState {
  config: ControlDescriptor
  bdev: boolean
  form: Host
  parent: Host
  readonly ismobile: boolean
  readonly isfullScreen: boolean
  readonly uiSize: string
  /** The list that is filtered. */
  readonly gridinfo: FilteredList | undefined
  readonly gridcols: FilterColumn[]
  readonly listfields: string[]
  comparetext: typeof comparetext
  defaultValues: typeof defaultValues

  filterText: string
  filterfield: string
  compare: string
  /** The quick condition. */
  filterstr: string
  /** A search is on its way. */
  issearching: boolean
}

/** What both controls do alike. */
interface Searching {
  /** The script of its design. */
  userdef_click?(filterinfo: unknown): unknown
  compileClick(): boolean
  /** Whether the script stops what is about to be done. */
  isStopped(filterinfo: unknown): boolean
  /** Loads the list from its first page; one search at a time. */
  search(options: Row): void
  showFilterPanel(isShown: boolean): void
  openFilter(): void
}

/** A control that filters a list, as its script knows it. */
export interface ListFilter
  extends
    FilterState,
    Searching,
    Conditions,
    Solutions,
    References,
    Omit<Library, 'pop' | 'getLoginInfo' | 'loadUserDefDataAnsyc' | 'getTimer' | 'showPanel'> {}

export type FilterFeature<Members> = (
  filter: ListFilter,
  variant: FilterVariant,
) => { [Name in keyof Members]: Members[Name] | ComputedRef<Members[Name]> }

/** Made by the component that shows it, in whose scope it lives. */
export function createListFilter(form: Host, props: FilterProps, variant: FilterVariant): ListFilter {
  const { config, bdev = false } = props
  const isPhone = computed(() => form.ismobile)
  const filter = reactive(Object.create(library) as object) as ListFilter

  const gridinfo = computed(() => {
    const isAsked = ({ name }: FilteredList) => Boolean(name) && name === config.gridconfig
    return form.gridControls.find(isAsked) ?? form.cardControls.find(isAsked)
  })
  const source = computed(() => gridinfo.value && form.bodyitems[sourceOf(gridinfo.value)])

  Object.assign(filter, {
    ...{ config, bdev, form, parent: form, comparetext, defaultValues },
    ...{ ismobile: isPhone, isfullScreen: isPhone },
    uiSize: computed(() => String((isPhone.value ? config.size1 : undefined) ?? config.size ?? '')),
    gridinfo,
    gridcols: computed(() => {
      const columns = (bdev ? [] : gridinfo.value?.cols) as GridColumn[] | undefined
      return filterColumns(columns ?? [], source.value, { ...variant, onlydisplay: config.onlydisplay })
    }),
    listfields: computed(() =>
      source.value ? Object.keys(variant.ownFields(source.value, isOn(gridinfo.value?.isrefer)) ?? {}) : [],
    ),
    ...{ filterText: '', filterfield: '', compare: contains, filterstr: '', issearching: false },
  })
  for (const feature of [searching, conditions, references, solutions]) {
    Object.assign(filter, feature(filter, variant))
  }
  return filter
}

const searching: FilterFeature<Searching> = (filter) => ({
  compileClick() {
    const { clickevent, name = '' } = filter.config
    if (clickevent === undefined || clickevent === null) return true
    const methods = compileEvents(filterEvents, filter.config, { owner: name, host: filter })
    Object.assign(filter, methods)
    return Boolean(methods.userdef_click)
  },

  isStopped: (filterinfo) => refuses(filter.userdef_click?.(filterinfo)),

  search(options) {
    if (filter.isStopped(options)) return
    filter.issearching = true
    filter.form.loadListData(filter.gridinfo?.name ?? '', options, () => (filter.issearching = false))
  },

  showFilterPanel(isShown) {
    const { filterpanel } = filter.config
    if (filterpanel) filter.form.drawvisibles[`v_${String(filterpanel)}`] = isShown
  },

  openFilter() {
    filter.showFilterPanel(true)
  },
})
