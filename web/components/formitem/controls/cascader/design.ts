import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'

const defaults = {
  type: 'cascader',
  title: '下拉级联',
  icon: 'icon iconfont qelu-common-biaodanzujian-xialakuang',
  name: '',
  visible: true,
  field: '',
  options: controlOptions.cascader,
}

export const cascader = defineDesign({
  type: 'cascader',
  defaults,
  variants: { screen: { defaults: { ...defaults, display: '' } } },
  preview: { labelled: true },
})
