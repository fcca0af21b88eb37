import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'

export const cascader = defineDesign({
  type: 'cascader',
  defaults: {
    type: 'cascader',
    title: '下拉级联',
    icon: 'icon iconfont qelu-common-biaodanzujian-xialakuang',
    name: '',
    visible: true,
    field: '',
    options: controlOptions.cascader,
  },
  preview: { labelled: true },
})
