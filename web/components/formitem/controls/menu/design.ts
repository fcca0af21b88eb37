import { defineDesign } from '@/components/designer/core/control-design'

export const menu = defineDesign({
  type: 'menu',
  defaults: {
    type: 'menu',
    title: '菜单导航',
    icon: 'icon iconfont qelu-common-shouye-xiangmushishi',
    name: '',
    visible: true,
    activeindex: '',
    options: { mode: 'vertical', options: [] },
  },
})
