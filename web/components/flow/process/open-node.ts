import type { EtlMeta } from '@common/etl/process'
import type { HostFeature } from '@/components/host/host'
import { copyObject } from '@/lib/format/text'
import type { OpenNode, StoredProcess } from './page'

/** Settings as one text. The marks that grids leave in their rows are none. */
export const settingsText = (meta: EtlMeta): string =>
  JSON.stringify(meta, (key, value: unknown) => (key.startsWith('sys_zolva') ? undefined : value))

/** The node whose settings are open, and the way back to what it was. */
export const openNode =
  (opened?: (meta: EtlMeta) => void): HostFeature<OpenNode, StoredProcess> =>
  (page) => ({
    curID: '',
    drawer: false,
    nodeData: {} as EtlMeta,
    nodeData1: {},
    canvas: null,
    nodeClick(meta) {
      page.curID = meta.id
      opened?.(meta)
      page.nodeData = meta
      page.keepNode()
      page.drawer = true
    },
    keepNode() {
      page.nodeData1 = copyObject(page.nodeData)
    },
    beforClose() {
      const before = settingsText(page.nodeData)
      // What the node has gained since then stays.
      Object.assign(page.nodeData, copyObject(page.nodeData1))
      if (settingsText(page.nodeData) !== before) page.flow.touch()
    },
    openedNode: () => page.prodata.nodeList.find(({ meta }) => meta.id === page.nodeData.id),
  })
