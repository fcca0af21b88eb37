import { computed, watch } from 'vue'
import { isBlank } from '@common/blank'
import { isOn, walkControls } from '@common/design'
import { foldSearch } from '@common/search-words'
import { printName } from '@common/condition/print'
import { textOf } from '@/lib/format/text'
import { alertBox, toast } from '@/lib/messages'
import { tellMistyped } from '@/lib/typing'
import type { Host, Provided } from '@/components/host'
import { openersFilter } from '@/components/host/load/first-lists'
import type { ListOptions } from '@/components/host/lists'
import {
  askedText,
  createListFilter,
  faultOf,
  isComparison,
  keep,
  readKept,
  type FilterProps,
  type FilterVariant,
  type ListFilter,
  type Question,
} from '..'
import { enumChoices } from '../columns'

const variant: FilterVariant = {
  needsLabel: true,
  kinds: 'fields',
  ownFields: ({ items, items1 }, isRefer) => (isRefer ? items : items1),
}

/** What stands in the boxes of the quick search. */
type Quick = Pick<ListFilter, 'filterText' | 'filterfield' | 'compare'>

/** What a browser keeps of them. */
interface Kept {
  text: string
  field: string
  compare: string
  /** Of the choice that the text names: designers may call it otherwise when it comes back. */
  code?: string | undefined
}

interface Panel {
  /** The columns that the quick search offers. */
  readonly quickcols: ListFilter['gridcols']
  start(): void
  doFilter(): void
  showAdvance(command?: string): void
  /** Whether the button that opens the container with more filters is shown. */
  isDraw(): boolean
  /** Whether a filter in there holds something. Nobody sees it while the container is closed. */
  readonly isDrawFilled: boolean
}

/** A quick search over one list: a field, a comparison and a text. */
export type FilterPanel = ListFilter & Panel

export function createFilterPanel(form: Host, props: FilterProps): FilterPanel {
  const filter = createListFilter(form, props, variant) as FilterPanel
  const { config } = filter

  const isOffered = (name: unknown) => filter.gridcols.some(({ field }) => field === name)

  /**
   * A text comes back when the list can begin with it: in its own field, and without a script that may stop the search or
   * ask the user. Whoever opens the list for certain rows, as behind a figure, finds all of these.
   */
  function restoreQuick(): void {
    const { text = '', field, compare, code } = (readKept(filter, 'quick') ?? {}) as Partial<Kept>
    const { filterfield: asked } = form.formpara
    const isScripted = Boolean(textOf(config.clickevent).trim())
    if (compare && isComparison(compare)) filter.compare = compare
    if (isOffered(field)) {
      filter.filterfield = String(field)
      const given = Object.values((filter.gridinfo && openersFilter(form, filter.gridinfo)) ?? {})
      const isMeant = given.every(isBlank) && (!isOffered(asked) || asked === field)
      if (isMeant && !isScripted && !isOn(config.nocache)) {
        filter.filterText = choicesIn(field).find(({ value }) => value === code)?.label ?? text
        // Earlier versions have kept the name alone.
        if (text && code === undefined) keepQuick()
      }
    }
    if (isOffered(asked)) filter.filterfield = String(asked)
  }

  const choicesIn = (name = '') => enumChoices(filter.gridcols.find(({ field }) => field === name)?.f_enumstr)

  function keepQuick(): void {
    const { filterText: text, filterfield: field, compare } = filter
    const name = foldSearch(text.trim())
    const code = choicesIn(field).find(({ label }) => foldSearch(label) === name)?.value
    keep(filter, 'quick', { text, field, compare, code } satisfies Kept)
  }

  function quickQuestion({ filterText: value, filterfield, compare }: Quick): Question | undefined {
    const column = filter.gridcols.find(({ field }) => field === filterfield)
    const isAsked = column && isComparison(compare) && value.trim()
    return isAsked ? { column, compare, value, dataSets: form.remotedata } : undefined
  }

  function quickCondition(quick: Quick): string {
    const question = quickQuestion(quick)
    return question ? ` and ${askedText(printName(quick.filterfield), question)}` : ''
  }

  /** The names in some cells come later than the text that is looked for among them. */
  function followNames(): void {
    const { filterText, filterfield, compare } = filter
    watch(
      () => quickCondition({ filterText, filterfield, compare }),
      (condition, before) => {
        if (filter.filterstr !== before) return
        filter.filterstr = condition
        filter.searchFromStart(quickOptions())
      },
    )
  }

  /** On phones the server searches the text by itself. Nothing for a text that the column can't be compared with. */
  function quickSearch(): ListOptions | undefined {
    if (!filter.ismobile) {
      const question = quickQuestion(filter)
      const fault = question && faultOf(question)
      if (fault) return void tellMistyped(filter.filterText, fault)
      filter.filterstr = quickCondition(filter)
    }
    return quickOptions()
  }

  const quickOptions = (): ListOptions => ({
    where: filter.filterstr1 + filter.filterstr,
    start: 1,
    bsearch: 1,
    cvalue: filter.ismobile ? filter.filterText : '',
  })

  const panel: Provided<Panel> = {
    quickcols: computed(() =>
      filter.gridcols.filter((column) => config.laytype !== 'col' || filter.isColumnShown(column)),
    ),

    start() {
      if (filter.bdev) return
      if (!form.design && !config.gridconfig) void alertBox('快速查询组件未设置关联列表')
      if (!filter.gridinfo) return toast.warning('快速过滤组件绑定的表格不存在')
      const { filterval } = props
      if (!filter.compileClick()) return
      filter.filterfield = filter.quickcols[0]?.field ?? ''
      filter.restoreRows()
      restoreQuick()
      if (filterval) {
        filter.filterText = filterval
        filter.doFilter()
      } else if (filter.filterText) {
        const options = quickSearch()
        if (!options) return
        filter.searchFromStart(options)
        if (!filter.ismobile) followNames()
      }
    },

    doFilter() {
      if (form.design || !filter.gridinfo) return
      const options = quickSearch()
      if (!options) return
      if (!filter.ismobile && !form.formpara.filterfield) keepQuick()
      filter.showFilterPanel(false)
      filter.search(options)
    },

    showAdvance() {
      void filter.getMySolution()
      filter.dialogVisible = true
    },

    isDraw() {
      const { filterpanel } = config
      if (!filterpanel) return false
      const container = form.findControl(String(filterpanel))
      return !container || Boolean(container.mobiledistype)
    },

    isDrawFilled: computed(() => {
      const container = form.findControl(textOf(config.filterpanel))
      const inputs = container ? [...walkControls([container])] : []
      return inputs.some(({ field = '', isfilter }) => isOn(isfilter) && !isBlank(form.filterdata[field]))
    }),
  }
  return Object.assign(filter, panel)
}
