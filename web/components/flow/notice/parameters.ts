import type { ProcessParameter } from '@common/etl/process'
import type { HostFeature } from '@/components/host/host'
import { confirm, toast } from '@/lib/messages'
import type { StoredProcess } from '../process/page'

/** The parameters that are stored with a process. */
export interface Parameters {
  paraVisible: boolean
  /** The one clicked last. It may have gone from the list. */
  paraInfo: ProcessParameter | undefined
  /** The ticked ones. */
  rowselection: ProcessParameter[]
  addPara(): void
  removePara(): Promise<void>
  rowClick(parameter: ProcessParameter): void
  handleSelectionChange(parameters: ProcessParameter[]): void
}

export const parameters: HostFeature<Parameters, StoredProcess> = (page) => ({
  paraVisible: false,
  paraInfo: undefined,
  rowselection: [],
  addPara() {
    const { paramlist } = page.flowData
    const number = paramlist.length + 1
    paramlist.push({ paracode: `para${number}`, paraname: `参数${number}`, paramemo: '', defvalue: '' })
    page.flow.touch()
  },
  async removePara() {
    if (!page.rowselection.length) return toast.note('请选择删除行')
    if (!(await confirm('确定要删除吗'))) return
    page.flowData.paramlist = page.flowData.paramlist.filter((entry) => !page.rowselection.includes(entry))
    page.rowselection = []
    page.flow.touch()
  },
  rowClick(parameter) {
    page.paraInfo = parameter
  },
  handleSelectionChange(parameters) {
    page.rowselection = parameters
  },
})
