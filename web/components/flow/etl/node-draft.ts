import { followSource, takeSource } from '@common/etl/source-changes'
import type { EtlMeta, EtlNode } from '@common/etl/process'
import type { HostFeature } from '@/components/host/host'
import { draftOf, type Draft } from '../process/draft'
import type { OpenNode, StoredProcess } from '../process/page'

/** What the dialogs of nodes share. One is open at a time. */
export interface NodeDraft {
  /** The settings that the last dialog has edited. They stand while it fades away. */
  draft: Draft<EtlMeta>
  /** Begins to edit some settings of the open node. */
  editNode(keys: readonly (keyof EtlMeta)[]): EtlNode | undefined
  /** The open node as the dialog has it. */
  editedNode(): EtlNode | undefined
  /** "确 定" */
  keepDraft(): void
}

export const nodeDraft: HostFeature<NodeDraft, OpenNode & StoredProcess> = (page) => ({
  draft: draftOf({} as EtlMeta, []),
  editNode(keys) {
    page.draft = draftOf(page.nodeData, [...keys, 'fieldsori'])
    const node = page.editedNode()
    if (node) followSource(page.prodata, node)
    return node
  },
  editedNode() {
    const node = page.openedNode()
    return node && { ...node, meta: page.draft.settings }
  },
  keepDraft() {
    const node = page.editedNode()
    if (node) takeSource(page.prodata, node)
    if (page.draft.keep()) page.flow.touch()
  },
})
