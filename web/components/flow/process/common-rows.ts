import type { EtlMeta } from '@common/etl/process'
import { readOnly, type PanelRow } from '@/components/designer/panel/rows'

/** What the drawer shows of every node. */
export const commonRows = ({ prop }: EtlMeta): PanelRow[] => [
  { label: '节点ID', path: 'id', editor: readOnly() },
  ...(prop === 'desc' ? [] : [{ label: '描述信息', path: 'desc' }]),
]
