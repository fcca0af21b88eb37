import { defineDesign } from '@/components/designer/core/control-design'

export const comment = defineDesign({
  type: 'comment',
  defaults: {
    type: 'comment',
    title: '评论组件',
    icon: 'icon iconfont qelu-common-yinhangqia-xianxing',
    name: '',
    visible: true,
    field: '',
    cols: [],
    options: {},
  },
  preview: { labelled: true },
})
