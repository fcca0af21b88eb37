import { defineDesign } from '@/components/designer/core/control-design'

export const flowurgent = defineDesign({
  type: 'flowurgent',
  defaults: {
    type: 'flowurgent',
    title: '提交选项',
    icon: 'icon iconfont qelu-common-liebiao',
    name: '',
    visible: true,
    label: '紧急程度',
    labelwidth: '100px',
    labelcolor: 'orange',
    defaultValue: '',
    cols: [],
  },
  preview: { raised: true },
})
