/*
 * Describes data-processing processes to the shared process page: which operations read, write and
 * publish them, which tools, rows and dialogs they get, and what stands in the way of saving or
 * publishing. The checks get the whole graph and answer with a fault or a text, while the tools
 * and rows work on the page and its members. `knowSources` is handed over as `loaded`, and
 * `publishGap` later asks `sourceChanges` about each node.
 */
import { isBlank } from '@common/blank'
import { processPalette } from '@common/etl/palette'
import { linkFault } from '@common/etl/links'
import { knowSources, sourceChanges } from '@common/etl/source-changes'
import type { EtlGraph } from '@common/etl/process'
import { textAbout } from '@/components/designer/core/unstored-fields'
import type { ProcessKind } from '../process/kind'
import { getLang, getPhrase } from '@/lib/translation'
import { dialogs } from './dialogs'
import { nodeRows } from './node-rows'
import type { EtlPage } from './page'
import SourceMark from './fields/SourceMark.vue'
import TrialMarks from './TrialMarks.vue'

/** Several nodes may lack something: the last is named. */
function saveFault({ nodeList }: EtlGraph) {
  // A node gives one fault at most, and a missing alias comes before a missing description. Nodes
  // whose `prop` is "desc" need neither.
  const faults = nodeList.flatMap((node) => {
    const { prop, label, alias, desc } = node.meta
    const missing = prop === 'desc' ? '' : isBlank(alias) ? '别名未填写' : isBlank(desc) ? '描述未填写' : ''
    return missing ? [{ text: getPhrase('节点', `[${getLang(label)}]`, missing), node }] : []
  })
  // Without faults this is undefined.
  return faults.at(-1)
}

/** Names the nodes whose settings ask for fields that don't reach them any more. */
function publishGap(graph: EtlGraph): string {
  // A node for which `sourceChanges` has no answer counts as complete. Fields that are merely new
  // in the source don't matter here.
  const lacking = graph.nodeList.filter((node) => {
    const { gone = [], renamed } = sourceChanges(graph, node) ?? {}
    return gone.length || renamed?.size
  })
  // A node without a description goes by its translated label. An empty list gives an empty text,
  // which means that nothing is lacking.
  return textAbout(
    '节点 {0} 所用的字段已改名或不存在，运行时会出错，请打开节点设置确认',
    lacking.map(({ meta }) => meta.desc || getLang(meta.label)),
  )
}

/** Reads, joins, changes and writes rows. */
export const etlKind: ProcessKind<EtlPage> = {
  name: '数据处理流程设计',
  operations: { read: 'sysrun_getpro', write: 'sysrun_saveprodata', publish: 'sysrun_processpub' },
  codeKey: 'cprocode',
  nameKey: 'cproname',
  takesCode: true,
  // Each call makes a new list, so processes don't share an entry that is edited later.
  parameters: () => [{ paracode: '001', paraname: 'aaa', defvalue: '', paramemo: '' }],
  palette: () => processPalette,
  dropFault: ({ name }, { nodeList }) =>
    name === 'dataout' && nodeList.some(({ meta }) => meta.name === 'dataout')
      ? '只能有一个结果集输出节点'
      : undefined,
  saveFault,
  publishGap,
  linkFault,
  loaded: knowSources,
  rows: nodeRows,
  tools({ save, parameters, publish }, page) {
    // During a preview the only visible tool is the one that ends it; `save` stays in the list,
    // but hidden.
    if (page.bpreview)
      return [
        { text: '关闭预览', run: () => (page.bpreview = false) },
        { ...save, hidden: true },
      ]
    // A trial needs a flow that isn't locked, and publishing is offered only if `bpubvisible` is
    // set.
    return [
      save,
      { text: '属性', run: () => (page.propVisible = true) },
      parameters,
      { text: '流程测试', run: () => page.previewSql(), disabled: page.flow.isLocked },
      ...(page.bpubvisible ? [publish] : []),
    ]
  },
  marks: [SourceMark, TrialMarks],
  dialogs,
}
