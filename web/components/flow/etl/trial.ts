/*
 * Has the server run the stored process, keeps what it reports for each node, and answers
 * questions about a single node from that. `previewSql` comes first: it fills `version` and
 * `nodelist_data`, which the other methods read. Rows aren't part of the report; `getNodeData`
 * fetches them for one node of that same run when asked.
 */
import { isBlank } from '@common/blank'
import type { EtlMeta, NodeTrial } from '@common/etl/process'
import { say } from '@common/sentence'
import type { HostFeature, Row } from '@/components/host/host'
import { withBusy } from '@/lib/busy'
import { toast } from '@/lib/messages'
import { accepted, callOperation } from '@/lib/request/operation'
import { getLang, getSaid } from '@/lib/translation'
import type { StoredProcess } from '../process/page'

/** Runs the stored process and shows what each node has read. */
export interface Trial {
  /** The results of the last trial are shown. */
  bpreview: boolean
  /**
   * Names the run on the server. It goes back as `ver` with each request for rows, and is empty
   * before the first trial.
   */
  version: string
  nodelist_data: NodeTrial[]
  dataVisible: boolean
  /**
   * Rows of the node that was looked at last. They stay when a later request fails or finds none.
   */
  mynodedata: Row[]
  previewSql(): Promise<void>
  /**
   * Empty if the last trial has no result for the node, as with the two texts below.
   */
  getSql(meta: EtlMeta): string
  getHaveDate(meta: EtlMeta): string
  /** Why the node didn't run, or what else is wrong with it. */
  trialFault(meta: EtlMeta): string
  /**
   * Finds the node by the id in its settings and shows its rows; does nothing if the graph has no
   * such node.
   */
  getMemo(meta: EtlMeta): Promise<void>
  getNodeData(nodeid: string): Promise<void>
}

export const trial: HostFeature<Trial, StoredProcess> = (page) => {
  // Results are matched by the id in the settings. A node that was added after the trial has none,
  // so callers have to expect undefined.
  const resultOf = ({ id }: EtlMeta) => page.nodelist_data.find(({ meta }) => meta.id === id)

  return {
    bpreview: false,
    version: '',
    nodelist_data: [],
    dataVisible: false,
    mynodedata: [],

    async previewSql() {
      // The server gets only the code and runs what is stored under it, so there has to be a
      // stored process.
      if (isBlank(page.storedCode)) return toast.warning('请先保存流程')
      const reply = await withBusy('数据加载中', async () =>
        accepted(await callOperation('datacore_test', { taskcode: page.storedCode })),
      )
      // Without a reply the results of the trial before stay as they are.
      if (!reply) return
      page.version = reply.DcProcessMeta?.ret_version ?? ''
      page.nodelist_data = reply.DcProcessMeta?.nodeList ?? []
      page.bpreview = true
      // With errors at two of five nodes the warning speaks of 2, and the preview opens all the
      // same.
      const faults = page.nodelist_data.filter((node) => node.ret_error).length
      const { flow } = page
      // Success is told only if there are unsaved changes, since the result then belongs to the
      // stored process and not to what is drawn.
      if (faults) toast.warning(flow.ofStored(say`有${faults}个节点有问题，原因见节点上的标记`))
      else if (flow.isUnsaved) toast.done(flow.ofStored('测试通过'))
    },
    getSql: (meta) => getSaid(String(resultOf(meta)?.ret_querysql ?? '')).trim(),
    getHaveDate: (meta) => String(resultOf(meta)?.have_ret_data ?? ''),
    trialFault: (meta) => getLang(resultOf(meta)?.ret_error ?? ''),
    async getMemo({ id }) {
      // The settings and the node each have an id. The search goes by the first, and the server is
      // asked with the second.
      const node = page.prodata.nodeList.find(({ meta }) => meta.id === id)
      if (node) await page.getNodeData(node.id)
    },
    async getNodeData(nodeid) {
      // A reply without rows becomes an empty list, which is told as "无数据". Undefined is left for
      // a request that gave no answer, and ends quietly.
      const rows = await withBusy(
        '数据加载中',
        async () => accepted(await callOperation('dataCore_nodedata', { ver: page.version, nodeid })) ?? [],
      )
      if (!rows) return
      if (!rows.length) return toast.warning('无数据')
      // The rows are in place before the dialog opens, so it never shows those of another node.
      page.mynodedata = rows
      page.dataVisible = true
    },
  }
}
