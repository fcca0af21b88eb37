import { defineDesign } from '@/components/designer/core/control-design'

export const label = defineDesign({
  type: 'label',
  defaults: {
    type: 'label',
    title: '文本',
    icon: 'icon iconfont qelu-common-xingzhuang-wenzi',
    name: '',
    visible: true,
    field: '',
    textalign: 'left',
    options: {
      labelcolor: '',
      labelfontsize: '14',
      defaultValue: '',
      locked: false,
      customClass: '',
      enumarr: [],
    },
  },
})
