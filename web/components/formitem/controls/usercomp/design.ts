import { defineDesign } from '@/components/designer/core/control-design'
import { display, nameRow, plainSpacing } from '@/components/designer/panel/common-rows'
import { readOnly } from '@/components/designer/panel/rows'

/** The palette lists the components that the server knows; each brings its own title and id. */
export const usercomp = defineDesign({
  type: 'usercomp',
  defaults: { title: '自定义组件', params: {} },
  rows: {
    form: [
      nameRow,
      { label: '组件描述', path: 'title', editor: readOnly() },
      { label: '组件ID', path: 'formid', editor: readOnly() },
      display,
      ...plainSpacing,
    ],
  },
})
