import { defineDesign } from '@/components/designer/core/control-design'

export const step = defineDesign({
  type: 'step',
  defaults: {
    type: 'step',
    title: '步骤条',
    icon: 'icon iconfont qelu-common-guizeyinqing',
    name: '',
    visible: true,
    field: '',
    textalign: 'left',
    options: {
      options: [{ title: '步骤1', description: '描述' }],
      labelcolor: '',
      labelfontsize: '14',
      defaultValue: 0,
      simple: false,
      direction: 'horizontal',
      titlefield: '',
      desfield: '',
    },
  },
})
