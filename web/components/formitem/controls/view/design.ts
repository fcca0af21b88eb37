import { defineDesign } from '@/components/designer/core/control-design'

export const view = defineDesign({
  type: 'view',
  defaults: {
    type: 'view',
    title: '显示块',
    icon: 'icon iconfont el-icon-c-scale-to-original',
    visible: true,
    align: 'middle',
    display: 'block',
    contentdisplay: 'block',
    width: '100%',
    height: '200px',
    flex: false,
    alignitems: 'center',
    justify: 'center',
    gutter: 0,
    cols: [],
  },
  preview: { frame: 'grid' },
})
