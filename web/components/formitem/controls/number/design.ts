import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'

export const number = defineDesign({
  type: 'number',
  defaults: {
    type: 'number',
    title: '数字框',
    icon: 'icon iconfont qelu-common-biaodanzujian-shurukuang',
    name: '',
    visible: true,
    field: '',
    options: controlOptions.number,
  },
  preview: { labelled: true },
})
