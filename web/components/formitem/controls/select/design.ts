import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'

export const select = defineDesign({
  type: 'select',
  defaults: {
    type: 'select',
    title: '下拉列表',
    icon: 'icon iconfont qelu-common-biaodanzujian-xialakuang',
    name: '',
    visible: true,
    field: '',
    options: controlOptions.select,
  },
  preview: { labelled: true },
})
