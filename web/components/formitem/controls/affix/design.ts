/*
 * Describes the sticky container to the form designer: its starting settings, how the canvas
 * previews it, and the side and distance that can be edited besides the name.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { nameRow } from '@/components/designer/panel/common-rows'
import { buttons, number } from '@/components/designer/panel/rows'
import { listAlone } from '../../design/preview'

export const affix = defineDesign({
  type: 'affix',
  defaults: {
    title: '固钉',
    icon: 'icon iconfont qelu-common-suo',
    shadow: 'never',
    pagesize: 50,
    cols: [],
    options: {},
  },
  preview: {
    frame: 'grid',
    component: listAlone(),
    // These are the keys that the running control's box fills; here they are blank, and the
    // position is relative instead of sticky.
    box: () => ({ position: 'relative', top: '', bottom: '', maxHeight: '', overflow: '' }),
  },
  rows: {
    form: [
      nameRow,
      { label: '停靠位置', path: 'offsettype', editor: buttons(['top', '顶部'], ['bottom', '底部']) },
      { label: '停靠距离', path: 'offsettop', editor: number() },
    ],
  },
})
