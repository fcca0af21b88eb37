import type {
  EtlGraph,
  EtlMeta,
  EtlNode,
  LinkMeta,
  ProcessHeader,
  ProcessParameter,
} from '@common/etl/process'
import type { StampedReply } from '@common/wire/stamp'
import type { Host } from '@/components/host'
import type { CanvasHandle } from '../kit/canvas'
import type { FlowPage } from '../kit/use-flow-page'
import type { Parameters } from '../notice/parameters'
import type { Recipients } from '../notice/recipients'

/**
 * The page on which a process or a task flow is drawn: a small host, so that the grids in its dialogs find it. What
 * both designers can do stands here, each subject in a file of its own.
 */
export type ProcessPage = Host & ProcessMembers

export interface ProcessMembers extends StoredProcess, OpenNode, Parameters, Recipients {}

export interface StoredProcess {
  flowData: ProcessHeader & { paramlist: ProcessParameter[] }
  /** The live graph, and its way to the server and back. Whoever changes it for the user says `flow.touch()`. */
  flow: FlowPage<EtlMeta, LinkMeta>
  readonly prodata: EtlGraph
  /** The server has something to publish. */
  bpubvisible: boolean
  /** The code under which the process was last loaded or saved here. */
  storedCode: string
  /** Of the stored code, name and description, which are saved by themselves. */
  headerStamp: string | undefined
  loadFlowdata(code: string): Promise<void>
  /** The header stands on the server. Another code is another process, of whose graph this page knows nothing. */
  takeHeader(header: ProcessHeader, reply: StampedReply): void
  saveData(): Promise<void>
  doPublish(): Promise<void>
  setBig(side: 'w' | 'h'): void
}

export interface OpenNode {
  /** The highlighted node, by the id in its `meta`. */
  curID: string
  drawer: boolean
  /** The settings of the node that was opened last: those on the canvas themselves. */
  nodeData: EtlMeta
  nodeClick(meta: EtlMeta): void
  /** The open node on the canvas. */
  openedNode(): EtlNode | undefined
  canvas: CanvasHandle<EtlMeta, LinkMeta> | null
}
