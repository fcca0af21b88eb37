import { defineDesign } from '@/components/designer/core/control-design'

export const collapse = defineDesign({
  type: 'collapse',
  defaults: {
    type: 'collapse',
    title: '折叠面板',
    icon: 'icon iconfont qelu-common-liebiao',
    name: '',
    visible: true,
    accordion: false,
    defaultValue: '',
    cols: [
      { name: 'item1', text: '项目1', items: [] },
      { name: 'item2', text: '项目2', items: [] },
    ],
  },
})
