/*
 * Keeps which node is open in the drawer and finds it again in the graph by its id.
 */
import type { EtlMeta } from '@common/etl/process'
import type { HostFeature } from '@/components/host/host'
import type { OpenNode, StoredProcess } from './page'

/** The node whose settings are open. */
export const openNode =
  (opened?: (meta: EtlMeta) => void): HostFeature<OpenNode, StoredProcess> =>
  (page) => ({
    curID: '',
    drawer: false,
    nodeData: {} as EtlMeta,
    canvas: null,
    nodeClick(meta) {
      page.curID = meta.id
      // Runs before the drawer gets the settings, so it can still complete them.
      opened?.(meta)
      page.nodeData = meta
      page.drawer = true
    },
    openedNode: () => page.prodata.nodeList.find(({ meta }) => meta.id === page.nodeData.id),
  })
