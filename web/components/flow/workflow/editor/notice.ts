/*
 * Opens an entry for the notice of a node; the editor works on a separate object, and `keep`
 * writes the text to `data.notice` through the panel.
 */
import { lazyView } from '@/lib/lazy-view'
import type { Panel } from '@/components/designer/panel/panel'
import type { Target } from '@/components/designer/panel/rows'

const NoticeEditor = lazyView(() => import('./NoticeEditor.vue'))

/** What approvers of the node are to go by. */
export function openNotice(meta: Target, panel: Panel): void {
  panel.openEntry({
    title: '审批标准',
    width: 'max(50%, 640px)',
    component: NoticeEditor,
    entry: { notice: (meta.data as Target).notice ?? '' },
    isCopy: true,
    keep: ({ notice }) => panel.edit(meta, 'data.notice', notice),
  })
}
