import { computed, watch } from 'vue'
import { latest } from '@common/latest'
import { parseRecord } from '@common/record-text'
import { isRefused, type OpReply } from '@common/reply'
import { say } from '@common/sentence'
import type { FilterSolution, SolutionChoice, SolutionEntry } from '@common/wire/filter-solution'
import { withBusy } from '@/lib/busy'
import { confirm, toast } from '@/lib/messages'
import { certain } from '@/lib/request/earlier-answer'
import { failureText } from '@/lib/request/failure'
import { accepted, callOperation, resultRows } from '@/lib/request/operation'
import { newTries } from '@/lib/request/tries'
import { tellFailure } from '@/lib/tell-failure'
import { codeFor } from './columns'
import { listOf, readKept } from './kept'
import type { FilterFeature } from './list-filter'
import {
  commonFields,
  newField,
  newSolution,
  repeatedField,
  type CommonField,
  type LastUsed,
} from './solution'

/** Named sets of fields to filter by: their editor, and the fields of the chosen one. */
export interface Solutions {
  solution: SolutionEntry[]
  /** Why the solutions could not be listed. */
  solutionFault: string
  cursolution: FilterSolution | undefined
  filterdefvisible: boolean
  /** Nothing until they have come. */
  mysolution: SolutionChoice[] | undefined
  cursolutionid: string
  curmysolution: FilterSolution | undefined
  myfilterfields: CommonField[]
  /** Whether the user may save and delete the solution that is being edited. */
  readonly isClick: boolean

  openSolutionSet(): Promise<void>
  getSolution(): Promise<void>
  setCurrentSolution(entry: SolutionEntry): void
  addSolution(): void
  addFilterField(): void
  delFilterField(): void
  saveSolution(): Promise<void>
  delSolution(): Promise<void>
  beforeClose(done: () => void): void
  getMySolution(): Promise<void>
  getSolutionByID(): Promise<void>
  getMyFilterField(): void
}

const textOf = ({ data }: Pick<SolutionEntry, 'data'>) => JSON.stringify({ ...data, id: undefined })

/** Milliseconds that the editor may take to open before the user is asked to wait. */
const patience = 300

export const solutions: FilterFeature<Solutions> = (filter) => {
  const readLastUsed = () => readKept(filter, 'fields') as LastUsed | undefined
  const keepNewest = latest()
  /** The solution whose fields stand in the dialog. */
  let shownId = ''
  /** Of the new solution, of which there is one at a time. */
  let tries = newTries()

  const noteFault = (error?: unknown) => void (filter.solutionFault = error ? failureText(error) : '')

  /** Rows that the server gives; a refusal counts as none. Without an answer the user reads why, and nothing comes. */
  async function rowsOf<Entry>(
    asked: Promise<OpReply<Entry[]>>,
    tell: (error: unknown) => void = tellFailure,
  ): Promise<Entry[] | undefined> {
    try {
      const reply = await asked
      return isRefused(reply) ? [] : resultRows(reply)
    } catch (error) {
      tell(error)
      return undefined
    }
  }

  /** The reply, when the server has done it; otherwise the user reads why not. */
  const change = <Reply>(send: () => Promise<Reply>) =>
    withBusy('数据处理中...', async () => accepted(await certain(send())))

  watch(
    () => filter.cursolutionid,
    // Back at the solution that is shown, its values stay and no other's answer counts.
    (id) => (id === shownId ? keepNewest.cancel() : filter.getSolutionByID()),
  )

  return {
    solution: [],
    solutionFault: '',
    cursolution: undefined,
    filterdefvisible: false,
    mysolution: undefined,
    cursolutionid: '',
    curmysolution: undefined,
    myfilterfields: [],

    isClick: computed(() => {
      const { cursolution, solution, form } = filter
      const entry = cursolution && solution.find(({ data }) => data.id === cursolution.id)
      return Boolean(entry && [form.loginInfo.loginCode, ''].includes(entry.cusercode || ''))
    }),

    async openSolutionSet() {
      tries = newTries()
      await withBusy('数据处理中...', () => filter.getSolution(), patience)
      filter.filterdefvisible = true
    },

    async getSolution() {
      try {
        const reply = await callOperation('sysrun_getfiltersolution', listOf(filter))
        const stored = resultRows(reply)
        // What was saved without an answer is there already.
        const texts = new Set(stored.map(textOf))
        const unsaved = filter.solution.filter((entry) => !entry.data.id && !texts.has(textOf(entry)))
        filter.solution = [...stored, ...unsaved]
        const { cursolution: shown } = filter
        const shownEntry =
          shown && !shown.id && stored.find((entry) => textOf(entry) === textOf({ data: shown }))
        if (shownEntry) filter.setCurrentSolution(shownEntry)
        noteFault()
      } catch (error) {
        noteFault(error)
      }
      await filter.getSolutionByID()
    },

    setCurrentSolution({ id, data }) {
      data.id = id
      filter.cursolution = data
    },

    addSolution() {
      const unsaved = filter.solution.find(({ id }) => !id)
      if (!unsaved) {
        filter.solution.push({ id: '', data: newSolution(listOf(filter).gridkey), cusercode: '' })
        tries = newTries()
      }
      filter.cursolution = (unsaved ?? filter.solution.at(-1))?.data
    },

    addFilterField() {
      // A new solution begins with a field.
      if (filter.cursolution) filter.cursolution.items.push(newField())
      else filter.addSolution()
    },
    delFilterField() {
      const { cursolution } = filter
      if (cursolution) cursolution.items = cursolution.items.filter(({ checked }) => !checked)
    },

    async saveSolution() {
      const { cursolution, gridcols } = filter
      if (!cursolution) return
      if (!cursolution.name.trim()) return toast.warning('方案名称未输入')
      if (cursolution.items.some(({ field }) => !field)) return toast.warning('查询条件字段未指定完毕')
      const repeated = repeatedField(cursolution.items)
      if (repeated) {
        const label = gridcols.find(({ field }) => field === repeated)?.label ?? repeated
        return toast.note(say`字段[${label}]重复选择`)
      }
      for (const item of cursolution.items) {
        const column = gridcols.find(({ field }) => field === item.field)
        item.defvalue = codeFor(item.defvalue, column)
      }
      const data = JSON.stringify(cursolution)
      const request = { data, name: cursolution.name, formid: filter.form.formid }
      const named = { ...request, ...(!cursolution.id && tries()) }
      const saved = await change(() => callOperation('sysrun_savefiltersolution', named))
      if (!saved) return
      toast.done('保存成功')
      cursolution.id = String(saved.result ?? '')
      // Should the list fail to come anew, its entry must not count as unsaved.
      for (const entry of filter.solution) if (entry.data === cursolution) entry.id = cursolution.id
      await filter.getSolution()
      const entry = filter.solution.find(({ id }) => id === cursolution.id)
      if (entry && filter.cursolution === cursolution) filter.setCurrentSolution(entry)
    },

    async delSolution() {
      if (!(await confirm('确认要删除吗', '删除'))) return
      const { cursolution } = filter
      if (!cursolution) return
      if (!cursolution.id) {
        filter.solution = filter.solution.filter(({ id }) => id)
        filter.cursolution = undefined
      } else if (await change(() => callOperation('sysrun_delfiltersolution', { key: cursolution.id }))) {
        toast.done('删除完毕')
        filter.cursolution = undefined
        await filter.getSolution()
      }
    },

    beforeClose(done) {
      void filter.getMySolution()
      done()
    },

    async getMySolution() {
      const before = filter.cursolutionid
      const choices = await rowsOf(callOperation('sysrun_getfiltersolution1', listOf(filter)), noteFault)
      if (!choices) return
      noteFault()
      filter.mysolution = choices
      // The user has chosen while the list was on its way.
      if (filter.cursolutionid !== before) return
      const lastUsed = readLastUsed()
      const chosen =
        choices.find(({ id }) => id === lastUsed?.id) ??
        (filter.cursolutionid ? undefined : choices.find(({ bdefault }) => bdefault === '1'))
      if (chosen) filter.cursolutionid = chosen.id
    },

    async getSolutionByID() {
      const key = filter.cursolutionid
      const asked = key ? rowsOf(callOperation('sysrun_getfiltersolutionbykey', { key })) : []
      const answer = await keepNewest(Promise.resolve(asked).then((rows) => ({ rows })))
      if (!answer) return
      const { rows } = answer
      if (!rows) {
        // The choice goes back to the solution whose fields stand there, so that the other can be chosen again.
        filter.cursolutionid = shownId
        return
      }
      shownId = key
      filter.curmysolution = rows[0] && parseRecord<FilterSolution>(rows[0].cdata)
      filter.getMyFilterField()
    },

    getMyFilterField() {
      const { curmysolution, gridcols, form } = filter
      filter.myfilterfields = curmysolution
        ? commonFields(curmysolution, gridcols, readLastUsed(), (value) => form.transLateValue(value))
        : []
    },
  }
}
