import { defineDesign } from '@/components/designer/core/control-design'

export const imgmenu = defineDesign({
  type: 'imgmenu',
  defaults: {
    type: 'imgmenu',
    title: '图片导航',
    icon: 'icon iconfont qelu-common-liebiao',
    name: '',
    visible: true,
    options: {},
    defaultValue: '',
    cols: [],
  },
})
