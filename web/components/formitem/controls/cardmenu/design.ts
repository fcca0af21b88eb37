import { defineDesign } from '@/components/designer/core/control-design'

export const cardmenu = defineDesign({
  type: 'cardmenu',
  defaults: {
    type: 'cardmenu',
    title: '卡片菜单',
    icon: 'icon iconfont qelu-common-icon_wangye',
    name: '',
    visible: true,
    titlefield: 'title',
    valuefield: 'code',
    iconbtns: [],
    clickevent: '',
    topcolor: '',
    options: {},
  },
})
