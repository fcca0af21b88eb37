import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'

export const time = defineDesign({
  type: 'time',
  defaults: {
    type: 'time',
    title: '时间',
    icon: 'icon iconfont icon-time',
    name: '',
    visible: true,
    field: 'time',
    options: controlOptions.time,
  },
  preview: { labelled: true },
})
