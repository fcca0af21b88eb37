import { computed, ref, watch } from 'vue'
import { isOn, type ControlDescriptor, type GridColumn } from '@common/design'
import { scriptScope } from '@/lib/scripts/library'
import { decode, encode } from '@/lib/encoding'
import { sourceOf, type Host, type Provided, type RowSource, type ScriptLibrary } from '@/components/host'
import { isColumnShown } from '@/components/host/bodies'
import { leaveRows } from '@/components/host/list-page'
import { keptFilter } from '@/components/host/list-query'
import type { ListOptions } from '@/components/host/lists'
import { scriptsOn } from '@/components/host/scripts'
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
  readonly uiSize: unknown
  /** The list that is filtered. */
  readonly gridinfo: FilteredList | undefined
  /** Whether people see a column of that list. */
  isColumnShown(column: GridColumn): boolean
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
  /** Whether the list is filtered by what this control has asked for, and not by what others have. */
  readonly isInForce: boolean
  /** Loads the list from its first page. Only an apply sends the fields of a solution, too. */
  load(options: ListOptions, onLoaded?: () => void, appliedFields?: string): void
  /** The same, unless the script stops it. */
  search(options: ListOptions): void
  /** For a list that may not have been asked for yet: its first load is filtered already. */
  searchFromStart(options: ListOptions): void
  showFilterPanel(isShown: boolean): void
  openFilter(): void
}

/** A control that filters a list, as its script knows it. */
export interface ListFilter
  extends FilterState, Searching, Conditions, Solutions, References, ScriptLibrary {}

export type FilterFeature<Members> = (filter: ListFilter, variant: FilterVariant) => Provided<Members>

/** Made by the component that shows it, in whose scope it lives. */
export function createListFilter(form: Host, props: FilterProps, variant: FilterVariant): ListFilter {
  const { config, bdev = false } = props
  const isPhone = computed(() => form.ismobile)
  const filter = scriptScope({}) as ListFilter

  const gridinfo = computed(() => {
    const isAsked = ({ name }: FilteredList) => Boolean(name) && name === config.gridconfig
    return form.gridControls.find(isAsked) ?? form.cardControls.find(isAsked)
  })
  const source = computed(() => gridinfo.value && form.bodyitems[sourceOf(gridinfo.value)])

  Object.assign(filter, {
    ...{ config, bdev, form, parent: form, comparetext, defaultValues },
    ...{ ismobile: isPhone, isfullScreen: isPhone },
    uiSize: computed(() => (isPhone.value ? config.size1 : undefined) ?? config.size),
    gridinfo,
    isColumnShown: (column: GridColumn) => isColumnShown(form, column, gridinfo.value?.name),
    gridcols: computed(() => {
      const columns = ((bdev ? [] : gridinfo.value?.cols) ?? []) as GridColumn[]
      const withheld = form.tbrefs[gridinfo.value?.name ?? '']?.withheldFields
      const open = columns.filter(({ field = '' }) => !withheld?.has(field))
      const offered = isOn(config.onlydisplay) ? open.filter(filter.isColumnShown) : open
      return filterColumns(offered, source.value, { ...variant, dataSets: form.remotedata })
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

const searching: FilterFeature<Searching> = (filter) => {
  const source = () => (filter.gridinfo ? sourceOf(filter.gridinfo) : '')
  const conditionInForce = computed(() => {
    const { form } = filter
    // Big screens keep the bare condition.
    return decode(keptFilter(form, source()).where ?? form.remotefilter[`${source()}_where`] ?? '').trim()
  })
  const conditionSent = ref('')
  let searches = 0

  /** Keeps what a load asks for. */
  function ask({ where = '' }: ListOptions, appliedFields = ''): void {
    conditionSent.value = where.trim()
    Object.assign(filter, { appliedRows: filter.filterstr1, appliedFields })
  }

  // What others have taken out of force doesn't go on standing in the box.
  watch(conditionInForce, (now) => {
    if (now !== conditionSent.value && filter.filterstr)
      Object.assign(filter, { filterText: '', filterstr: '' })
  })

  return {
    compileClick() {
      const { clickevent, name = '' } = filter.config
      if (clickevent === undefined || clickevent === null) return true
      const methods = scriptsOn(filter.form, filterEvents, filter.config, { owner: name, host: filter })
      Object.assign(filter, methods)
      return Boolean(methods.userdef_click)
    },

    isStopped: (filterinfo) => refuses(filter.userdef_click?.(filterinfo)),

    isInForce: computed(() => conditionInForce.value === conditionSent.value),

    load(options, onLoaded, appliedFields) {
      const { form, gridinfo: { name = '' } = {} } = filter
      const goOn = () => {
        ask(options, appliedFields)
        form.loadListData(name, options, onLoaded)
      }
      leaveRows(form, name, goOn, onLoaded)
    },

    search(options) {
      if (filter.isStopped(options)) return
      const search = ++searches
      filter.issearching = true
      filter.load(options, () => {
        if (search === searches) filter.issearching = false
      })
    },

    searchFromStart(options) {
      const { form } = filter
      ask(options)
      const { where, cvalue } = options
      const kept = keptFilter(form, source())
      form.remotefilter[source()] = { ...kept, where: encode(where), cvalue: encode(cvalue) }
      if (form.hasQueryChanged(source())) filter.load(options)
    },

    showFilterPanel(isShown) {
      const { filterpanel } = filter.config
      if (filterpanel) filter.form.drawvisibles[`v_${String(filterpanel)}`] = isShown
    },

    openFilter() {
      filter.showFilterPanel(true)
    },
  }
}
