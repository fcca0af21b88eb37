import {
  getUnionFields,
  mergeOutput,
  mergeSchema,
  mergeSorts,
  mergeSums,
  type SchemaColumn,
} from '@common/etl/field-lists'
import { followAliases, joinInputFault, joinInputs, setLinkFields } from '@common/etl/joins'
import type { LinkFault } from '@common/etl/links'
import type { EtlMeta, EtlNode, FieldRecord } from '@common/etl/process'
import { deliveredFields, getPreFieldNode, inOrder } from '@common/etl/sources'
import { sourceChanges } from '@common/etl/source-changes'
import { unionInputFault } from '@common/etl/unions'
import { withBusy } from '@/lib/busy'
import { toast } from '@/lib/messages'
import { callOperation, resultRows } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'
import type { EtlPage } from '../page'

/** How nodes get their lists of fields, and what has to hold before their dialogs open. */
type Step<Answer = void> = (page: EtlPage, node: EtlNode) => Answer

/** The fields that reach a node, in their order. Without any its own list stays, and the user reads why. */
function sourceFields({ prodata }: EtlPage, node: EtlNode): readonly FieldRecord[] | undefined {
  const source = getPreFieldNode(prodata, node)
  if (source?.meta.fields?.length) return inOrder(deliveredFields(source))
  toast.warning('前置节点未发现数据集类型节点')
  return undefined
}

/** What is new in the source needs no decision here. Fields that the designer has removed stay away. */
function takeNew(page: EtlPage, node: EtlNode, refresh: Step): void {
  const { meta } = node
  const added = new Set(sourceChanges(page.prodata, node)?.added)
  if (!added.size) return
  const refreshed = { ...meta }
  refresh(page, { ...node, meta: refreshed })
  const fields = refreshed.fields?.filter(({ orifieldname }) => added.has(orifieldname ?? ''))
  meta.fields = [...(meta.fields ?? []), ...(fields ?? [])]
}

export const openResult: Step<undefined> = (page, node) => void takeNew(page, node, refreshOutput)

export const linkSet: Step<LinkFault | undefined> = (page, node) => {
  const { prodata } = page
  const { meta } = node
  const inputs = joinInputs(prodata, node)
  const text = joinInputFault(meta, inputs)
  if (text) return { text, tone: 'failure' }
  followAliases(prodata, node)
  meta.maintable ||= inputs[0]?.entry.tablename
  if (meta.fields?.length) takeNew(page, node, refreshJoin)
  else Object.assign(meta, setLinkFields(meta, inputs))
  return undefined
}

export const refreshJoin: Step = ({ prodata }, node) => {
  Object.assign(node.meta, setLinkFields(node.meta, joinInputs(prodata, node)))
}

export const setUnionField: Step<LinkFault | undefined> = (page, node) => {
  const fault = unionInputFault(page.prodata, node)
  if (fault) return fault
  if (node.meta.fields?.length) takeNew(page, node, refreshUnion)
  else refreshUnion(page, node)
  return undefined
}

export const refreshUnion: Step = ({ prodata }, node) => {
  const source = getPreFieldNode(prodata, node)
  node.meta.fields = getUnionFields(source && deliveredFields(source), node.meta.fields)
}

export const refreshSums: Step = (page, node) => {
  const source = sourceFields(page, node)
  if (source) node.meta.fields = mergeSums(node.meta.fields ?? [], source)
}

export const refreshSorts: Step = (page, node) => {
  const source = sourceFields(page, node)
  if (source) node.meta.sortfields = mergeSorts(node.meta.sortfields ?? [], source)
}

export const refreshOutput: Step = (page, node) => {
  const source = sourceFields(page, node)
  if (source) node.meta.fields = mergeOutput(node.meta, source)
}

const fetchColumns = async ({ flowData }: EtlPage, meta: EtlMeta): Promise<SchemaColumn[]> =>
  resultRows(
    await callOperation('datacore_schema', {
      data: JSON.stringify(meta),
      paralist: JSON.stringify(flowData.paramlist),
    }),
  )

/** Nobody has asked for the choices of an output's dialog yet, so a failure is not told. */
export function offerColumns(page: EtlPage): undefined {
  const { settings } = page.draft
  page.targetcolumns = []
  if (!settings.tablename?.trim()) return
  fetchColumns(page, settings).then(
    (columns) => {
      if (page.draft.settings === settings) page.targetcolumns = columns
    },
    (error: unknown) => console.info(error),
  )
}

function schemaGap({ name, tablename, prodname, sql }: EtlMeta): string | undefined {
  if (name === 'tablein' && !tablename?.trim()) return '表名未填写'
  if (name === 'prod' && !prodname?.trim()) return '存储过程名称未填写'
  return name === 'sqlin' && !sql?.trim() ? '表名未填写' : undefined
}

/** Asks for the columns behind the edited node: an input gets them as fields, an output can choose among them. */
export async function getSchema(page: EtlPage): Promise<void> {
  const { settings } = page.draft
  const gap = schemaGap(settings)
  if (gap) return toast.failure(gap)
  const ask = () => fetchColumns(page, settings).catch((error: unknown) => tellFailure(error, 'failure'))
  const columns = await withBusy('数据加载中...', ask, 300)
  // The dialog may have been left before the mask came, and another opened.
  if (!columns || page.draft.settings !== settings) return
  if (settings.name === 'tableout') page.targetcolumns = columns
  else settings.fields = mergeSchema(settings.fields ?? [], columns)
}
