/*
 * Lets the user edit a process's parameters in a dialog. Opening makes a draft, adding and
 * removing change only that draft, and saving checks the names before the draft is handed to
 * `flowData`. Ticked rows are matched by identity, so they must be entries of the current draft.
 */
import { freeNumber } from '@common/control-names'
import type { ProcessParameter } from '@common/etl/process'
import { parameterNameFault } from '@common/parameter-name'
import { say, typed } from '@common/sentence'
import { shortened } from '@common/shortened'
import type { HostFeature } from '@/components/host/host'
import { getLang } from '@/lib/translation'
import { confirm, toast } from '@/lib/messages'
import { draftOf, type Draft } from '../process/draft'
import type { StoredProcess } from '../process/page'

/** The parameters that are stored with a process. */
export interface Parameters {
  paraVisible: boolean
  /** What the dialog edits. */
  paraDraft: Draft<StoredProcess['flowData']> | undefined
  /** The one clicked last. It may have gone from the list. */
  paraInfo: ProcessParameter | undefined
  /** The ticked ones. */
  rowselection: ProcessParameter[]
  openParameters(): void
  /** "确 定" */
  saveParameters(): void
  addPara(): void
  removePara(): Promise<void>
  rowClick(parameter: ProcessParameter): void
  handleSelectionChange(parameters: ProcessParameter[]): void
}

export const parameters: HostFeature<Parameters, StoredProcess> = (page) => ({
  paraVisible: false,
  paraDraft: undefined,
  paraInfo: undefined,
  rowselection: [],
  openParameters() {
    page.paraDraft = draftOf(page.flowData, ['paramlist'])
    // Ticks from an earlier opening point at entries of another draft and would match nothing in
    // this one.
    page.rowselection = []
    page.paraVisible = true
  },
  // A faulty or repeated name ends it before anything is handed over, and the dialog stays open.
  // Names are compared without the spaces around them.
  saveParameters() {
    const names = new Set<string>()
    for (const { paraname } of page.paraDraft?.settings.paramlist ?? []) {
      const name = paraname.trim()
      // Without a name it goes by its code.
      if (!name) continue
      const fault = parameterNameFault(name)
      if (fault) return toast.warning(say`${fault} [${typed(shortened(name))}]`)
      if (names.has(name)) return toast.warning(say`参数[${typed(shortened(name))}]已经存在`)
      names.add(name)
    }
    // The flow is touched only if the draft differs from what the owner has.
    if (page.paraDraft?.keep()) page.flow.touch()
    page.paraVisible = false
  },
  addPara() {
    const { paramlist = [] } = page.paraDraft?.settings ?? {}
    // Codes and names share one set, so a number is free only if neither its code nor its
    // translated name is used as either.
    const taken = new Set(paramlist.flatMap(({ paracode, paraname }) => [paracode.trim(), paraname.trim()]))
    const named = (number: number) => ({
      paracode: `para${number}`,
      paraname: getLang(say`参数${number}`),
    })
    const isTaken = (number: number) => Object.values(named(number)).some((name) => taken.has(name))
    const number = freeNumber(paramlist.length, isTaken)
    paramlist.push({ ...named(number), paramemo: '', defvalue: '' })
  },
  async removePara() {
    if (!page.rowselection.length) return toast.note('请选择删除行')
    // Held before the question, so that the answer applies to the draft that was open when it was
    // asked.
    const { paraDraft } = page
    if (!(await confirm('确定要删除吗', '删除')) || !paraDraft) return
    const { settings } = paraDraft
    settings.paramlist = settings.paramlist.filter((entry) => !page.rowselection.includes(entry))
    page.rowselection = []
  },
  rowClick(parameter) {
    page.paraInfo = parameter
  },
  handleSelectionChange(parameters) {
    page.rowselection = parameters
  },
})
