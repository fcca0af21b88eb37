import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'

export const richtext = defineDesign({
  type: 'richtext',
  defaults: {
    type: 'richtext',
    title: '富文本',
    icon: 'icon iconfont qelu-common-quan',
    name: '',
    visible: true,
    textlength: 100,
    options: controlOptions.richtext,
  },
  preview: { labelled: true },
})
