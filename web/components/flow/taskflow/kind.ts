/*
 * Describes task flows to the shared process page and adds the list of processes that can be
 * chained. The page starts without that list; getTaskList fetches it, and the palette then turns
 * it into entries beside the notices and texts. Until it is there, the palette shows neither
 * entries nor the remark that there are none.
 */
import { notices, taskEntry, texts, type NodeEntry } from '@common/etl/palette'
import { callOperation, resultRows } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'
import type { HostFeature } from '@/components/host/host'
import { dialogs } from '../notice/dialogs'
import { noticeRows } from '../notice/rows'
import type { ProcessKind } from '../process/kind'
import type { ProcessPage } from '../process/page'

export type TaskFlowPage = ProcessPage & TaskList

interface TaskList {
  /** Known as soon as the server has named them. */
  tasks: NodeEntry[] | undefined
  /** Asks for the processes that can be chained, once for each page. */
  getTaskList(): Promise<void>
}

export const taskList: HostFeature<TaskList> = (page) => ({
  tasks: undefined,
  async getTaskList() {
    try {
      const reply = await callOperation('sysrun_tasklist', {
        code: '',
      })
      // Assigned only on success, so a failed request leaves the list as it was.
      page.tasks = resultRows(reply).map(taskEntry)
    } catch (error) {
      tellFailure(error)
    }
  },
})

/** Chains published processes and notices. */
export const taskFlowKind: ProcessKind<TaskFlowPage> = {
  name: '任务流设计',
  operations: {
    read: 'sysrun_getproflow',
    write: 'sysrun_saveproflowdata',
    publish: 'sysrun_processflowpub',
  },
  codeKey: 'cflowcode',
  nameKey: 'cflowname',
  parameters: () => [],
  palette: ({ tasks }) => [
    { title: '任务组件', entries: tasks ?? [], empty: tasks && '还没有发布的数据处理流程' },
    notices,
    texts,
  ],
  rows: ({ prop }, page) => (prop === 'msg' ? noticeRows('position', page) : []),
  tools: ({ save, parameters, publish }) => [save, parameters, publish],
  // Fills only what is null or undefined, so lists and choices already stored in a notice stay.
  opened(meta) {
    meta.personlist ??= []
    meta.rolelist ??= []
    meta.pertype ??= '1'
  },
  dialogs,
}
