import { defineDesign } from '@/components/designer/core/control-design'

export const btngroup = defineDesign({
  type: 'btngroup',
  defaults: {
    type: 'btngroup',
    title: '按钮组',
    icon: 'icon iconfont qelu-common-fenzuguanli',
    name: '',
    visible: true,
    size: 'mini',
    cols: [],
  },
})
