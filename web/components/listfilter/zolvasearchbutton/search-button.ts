/*
 * Extends the shared list filter with a search button and with named sets of filter values kept on
 * the server. A press loads the list from its first page, while a chosen set first writes its
 * values into the form's filter data and then loads. Saving and deleting both read the server's
 * sets anew, change that list and send it back whole. The methods here reach each other through
 * the merged filter object, so they work only after the final `Object.assign`.
 */
import { isEmptyText } from '@common/blank'
import type { FilterSet } from '@common/wire/filter-solution'
import { alertBox, confirm, toast } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { accepted, callOperation } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'
import { sourceOf, type Host, type Row } from '@/components/host'
import { isFilterOf } from '@/components/host/filter-keys'
import { leaveRows } from '@/components/host/list-page'
import { createListFilter, listOf, type FilterProps, type FilterVariant, type ListFilter } from '..'

const variant: FilterVariant = {
  needsLabel: false,
  kinds: 'items1',
  ownFields: ({ items1 }) => items1,
}

interface Button {
  /** 1 for a moment after a click. */
  btnstate: 0 | 1
  /**
   * What the server held when last read or saved; `deleteFilter` takes an index into this array.
   */
  userdeffilter: FilterSet[]
  /** Why they could not be listed. */
  setsFault: string
  /** The name that the inputs are kept under. */
  filtername: string
  /** The user is asked for that name. */
  isNaming: boolean
  start(): Promise<void>
  loadSets(): Promise<void>
  doFilter(): void
  /** "adv", "savefilter", or "filter_" and the name of a set. */
  showAdvance(command: string): void
  saveDefFilter(): Promise<void>
  /** Keeps the whole list; what comes after runs only then. */
  saveDefFilterData(list: FilterSet[], gridkey: string, done?: () => void): Promise<void>
  deleteFilter(index: number): Promise<void>
}

/** Loads a list by the form's filter inputs and the advanced conditions. */
export type SearchButton = ListFilter & Button

/**
 * Milliseconds during which another press with an unchanged query is ignored.
 */
const clickGuard = 300
const fromFirstPage = { start: 1, bsearch: 1 }

export function createSearchButton(form: Host, props: FilterProps): SearchButton {
  const filter = createListFilter(form, props, variant) as SearchButton
  const { applyConditions, dropRows, dropValues } = filter
  const missing = () => toast.warning('查询按钮绑定的表格不存在')

  // Values are written only inside the callback of `leaveRows`, so nothing in the form changes
  // before that runs. If a set holds `a` and `b` and the form has just `a`, then `a` is filled in
  // and `b` is skipped, with a warning only if `b` had a value.
  function applySet(name: string): void {
    const set = filter.userdeffilter.find((candidate) => candidate.name === name)
    if (!set || !filter.gridinfo) return
    // What no input shows any more would go on filtering unseen.
    const lost = set.data.filter(({ name }) => !(name in form.filterdata))
    const { name: list = '' } = filter.gridinfo
    leaveRows(form, list, () => {
      for (const entry of set.data) if (!lost.includes(entry)) form.filterdata[entry.name] = entry.value
      if (lost.some(({ value }) => !isEmptyText(value)))
        toast.warning('部分保存的条件已不在页面上，没有用于查询')
      form.loadListData(list, { ...fromFirstPage })
      // Other lists may go by the same filters, or have waited for one of them.
      for (const { name } of set.data) form.followFilter(name)
    })
  }

  async function keptSets(): Promise<FilterSet[]> {
    const sets = accepted(await callOperation('getuserdeffilter', listOf(filter)))
    return Array.isArray(sets) ? sets : []
  }

  /** Begins with what the server has: another window may have changed it. */
  async function changeSets(change: (sets: FilterSet[]) => FilterSet[], done: () => void): Promise<void> {
    try {
      const list = change(await keptSets())
      await filter.saveDefFilterData(list, listOf(filter).gridkey, () => {
        filter.userdeffilter = list
        filter.setsFault = ''
        done()
      })
    } catch (error) {
      // Reached when the sets can't be read. A failed save is reported by `saveDefFilterData`
      // itself, which then returns without calling `done`, so the list on screen stays as it was.
      tellFailure(error, 'failure')
    }
  }

  /** The values of the inputs that belong to the grid's list. */
  function inputValues(): FilterSet['data'] {
    const datasource = filter.gridinfo ? sourceOf(filter.gridinfo) : ''
    const ours = Object.entries(form.filterdata as Row).filter(([name]) => isFilterOf(form, name, datasource))
    return ours.map(([name, value]) => ({ name, value }))
  }

  // `doAdvanceFilter` and `clearFilter` replace those of the shared filter when the two objects
  // are merged.
  const button: Button & Pick<ListFilter, 'doAdvanceFilter' | 'clearFilter'> = {
    btnstate: 0,
    userdeffilter: [],
    setsFault: '',
    filtername: '',
    isNaming: false,

    async start() {
      if (filter.bdev || form.design) return
      if (!filter.config.gridconfig) return alertBox('快速查询按钮未设置关联表格')
      if (!filter.gridinfo) return missing()
      if (!filter.compileClick()) return
      filter.restoreRows()
      await filter.loadSets()
    },

    async loadSets() {
      filter.setsFault = ''
      try {
        filter.userdeffilter = await keptSets()
      } catch (error) {
        // The sets listed before stay in place; only the reason is added.
        filter.setsFault = failureText(error)
        tellFailure(error)
      }
    },

    doFilter() {
      if (!filter.gridinfo) return missing()
      if (form.design) return
      // The second press of a double click asks for nothing new.
      if (filter.btnstate && !form.hasQueryChanged(sourceOf(filter.gridinfo)))
        return console.info('按钮点击频率太高')
      // A press at 0 ms sets this, so one at 100 ms is dropped unless the query has changed, and
      // one at 400 ms goes through.
      filter.btnstate = 1
      setTimeout(() => (filter.btnstate = 0), clickGuard)
      filter.showFilterPanel(false)
      filter.search({ where: filter.filterstr1, ...fromFirstPage, isPressed: true })
    },

    showAdvance(command) {
      // "filter_abc" applies the set "abc". Only the prefix is cut off, so a set's name may itself
      // contain "filter_".
      if (command.startsWith('filter_')) return applySet(command.slice('filter_'.length))
      if (command === 'savefilter') {
        filter.isNaming = true
      } else {
        void filter.getMySolution()
        if (!form.design) filter.dialogVisible = true
      }
    },

    doAdvanceFilter() {
      if (form.design) return
      const { filterText: text, filterfield: field, compare, filteritems } = filter
      // When `isStopped` returns true, the dialog just closes and the standard conditions are not
      // applied.
      if (filter.isStopped({ filter1: { text, field, compare }, filter2: filteritems })) {
        filter.dialogVisible = false
      } else {
        applyConditions()
      }
    },

    clearFilter() {
      dropRows()
      // The rows are dropped in either case; the entered values stay when `isStopped` returns
      // true.
      if (!filter.isStopped({ filter1: {}, filter2: filter.filteritems })) dropValues()
    },

    async saveDefFilter() {
      if (!filter.gridinfo) return missing()
      const set = { name: filter.filtername, data: inputValues() }
      const isSame = ({ name }: FilterSet) => name === set.name
      // A set with the same name is replaced where it stands: saving B into [A, B, C] keeps the
      // order, while saving D appends it. The naming dialog closes only after the server has
      // accepted the list.
      await changeSets(
        (sets) => (sets.some(isSame) ? sets.map((other) => (isSame(other) ? set : other)) : [...sets, set]),
        () => (filter.isNaming = false),
      )
    },

    async saveDefFilterData(list, gridkey, done) {
      try {
        const { formid } = form
        accepted(await callOperation('saveuserdeffilter', { gridkey, formid, data: JSON.stringify(list) }))
      } catch (error) {
        return tellFailure(error, 'failure')
      }
      // Runs before the success message, and not at all after a failure.
      done?.()
      toast.done('保存成功')
    },

    async deleteFilter(index) {
      // The name is read before the question is asked, since the array may be replaced while the
      // user decides and the index would then point at another set.
      const deleted = filter.userdeffilter[index]?.name
      if (!(await confirm('确认要删除吗', '删除'))) return
      await changeSets(
        (sets) => sets.filter(({ name }) => name !== deleted),
        () => toast.done('删除成功'),
      )
    },
  }
  return Object.assign(filter, button)
}
