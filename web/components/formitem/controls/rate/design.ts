import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'

export const rate = defineDesign({
  type: 'rate',
  defaults: {
    type: 'rate',
    title: '评分',
    icon: 'icon iconfont qelu-common-shoucang',
    name: '',
    visible: true,
    field: '',
    options: controlOptions.rate,
  },
  preview: { labelled: true },
})
