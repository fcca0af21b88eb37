import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'

export const progress = defineDesign({
  type: 'progress',
  defaults: {
    type: 'progress',
    title: '进度条',
    icon: 'icon iconfont qelu-common-biaodanzujian-shurukuang',
    name: '',
    visible: true,
    textlength: 100,
    options: controlOptions.progress,
  },
  preview: { labelled: true },
})
