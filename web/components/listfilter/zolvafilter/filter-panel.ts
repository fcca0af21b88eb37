import { isOn } from '@common/design'
import { printComparison } from '@common/condition/print'
import { alertBox, toast } from '@/lib/messages'
import { store } from '@/lib/store'
import type { Host } from '@/components/host'
import {
  createListFilter,
  isComparison,
  readKept,
  valueText,
  type FilterProps,
  type FilterVariant,
  type ListFilter,
} from '..'

const variant: FilterVariant = {
  needsLabel: true,
  kinds: 'fields',
  ownFields: ({ items, items1 }, isRefer) => (isRefer ? items : items1),
  kindOf: (viewtype) => (viewtype === 'refer' ? '' : viewtype) || 'text',
  trimsValues: true,
}

interface Panel {
  start(): void
  doFilter(): void
  showAdvance(command?: string): void
  /** Whether the button that opens the container with more filters is shown. */
  isDraw(): boolean
}

/** A quick search over one list: a field, a comparison and a text. */
export type FilterPanel = ListFilter & Panel

export function createFilterPanel(form: Host, props: FilterProps): FilterPanel {
  const filter = createListFilter(form, props, variant) as FilterPanel
  const { config } = filter

  const gridName = () => filter.gridinfo?.name ?? ''
  const quickKey = () => `advfilter_${form.loginInfo.loginCode}_${gridName()}`
  const isOffered = (name: unknown) => filter.gridcols.some(({ field }) => field === name)

  function restoreQuick(): void {
    const kept = readKept(quickKey()) as { text?: string; field?: string; compare?: string } | undefined
    if (!kept) return
    if (!isOn(config.nocache)) filter.filterText = kept.text ?? ''
    if (kept.compare) filter.compare = kept.compare
    if (kept.field && isOffered(kept.field)) filter.filterfield = kept.field
  }

  /** On phones the server searches the text by itself. */
  function quickCondition(): string {
    const { filterText, filterfield, compare } = filter
    const text = valueText(filterText, 'text')
    if (!text || !isOffered(filterfield) || !isComparison(compare)) return ''
    return ` and ${filterfield} ${printComparison(compare, text)}`
  }

  const panel: Panel = {
    start() {
      if (filter.bdev) return
      if (!form.design && !config.gridconfig) void alertBox('快速查询组件未设置关联列表')
      if (!filter.gridinfo) return toast.warning('快速过滤组件绑定的表格不存在')
      const { filterval } = props
      if (!filter.compileClick()) return
      filter.filterfield = filter.gridcols[0]?.field ?? ''
      filter.restoreRows()
      restoreQuick()
      const { filterfield } = form.formpara
      if (isOffered(filterfield)) filter.filterfield = String(filterfield)
      if (!filterval) return
      filter.filterText = filterval
      filter.doFilter()
    },

    doFilter() {
      if (form.design || filter.issearching || !filter.gridinfo) return
      if (!filter.ismobile) {
        filter.filterstr = quickCondition()
        if (!form.formpara.filterfield) {
          const { filterText: text, filterfield: field, compare } = filter
          store.set(quickKey(), { text, field, compare })
        }
      }
      filter.showFilterPanel(false)
      const where = filter.filterstr1 + filter.filterstr
      filter.search({ where, start: 1, bsearch: 1, cvalue: filter.ismobile ? filter.filterText : '' })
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
  }
  return Object.assign(filter, panel)
}
