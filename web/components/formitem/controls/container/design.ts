import { defineDesign } from '@/components/designer/core/control-design'

export const container = defineDesign({
  type: 'container',
  defaults: {
    type: 'container',
    title: '页面容器',
    icon: 'icon iconfont  icon iconfont qelu-common-mobankuangjia-xianxing',
    visible: true,
    height: '100%',
    mainitems: [],
    headeritems: [],
    asideitems: [],
    layout: 'ud',
    aside: { visible: true, width: 300, items: [] },
    header: { type: 'header', height: 80, visible: true, items: [] },
    main: { type: 'main', visible: true, items: [] },
  },
  preview: { frame: 'grid' },
})
