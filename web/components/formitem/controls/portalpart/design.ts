import { defineDesign } from '@/components/designer/core/control-design'
import { fixedName, mobileHidden, nameRow } from '@/components/designer/panel/common-rows'
import { action, readOnly, type PanelRow } from '@/components/designer/panel/rows'

const partRows: readonly PanelRow[] = [
  { label: '组件描述', path: 'title', editor: readOnly() },
  { label: '组件ID', path: 'formid', editor: readOnly() },
  { label: '组件编号', path: 'partcode', editor: readOnly() },
  {
    label: '组件定义',
    editor: action('打开定义', ({ formid }) => {
      window.open(`#/partdesign?formid=${encodeURIComponent(String(formid ?? ''))}`, '_blank', 'noopener')
    }),
  },
]

/** The palette lists the portal parts that the server knows; each brings its own title, id and code. */
export const portalpart = defineDesign({
  type: 'portalpart',
  defaults: { title: '门户部件', params: {} },
  rows: {
    form: [mobileHidden, nameRow, { label: '宽度', path: 'width' }, ...partRows],
    portal: [fixedName, ...partRows],
  },
})
