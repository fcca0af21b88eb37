import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'

export const text = defineDesign({
  type: 'text',
  defaults: {
    type: 'text',
    title: '文本框',
    icon: 'icon iconfont qelu-common-biaodanzujian-shurukuang',
    name: '',
    visible: true,
    field: '',
    textlength: 100,
    prechar: '',
    endchar: '',
    predisplay: 'text',
    enddisplay: 'text',
    options: controlOptions.text,
  },
  preview: { labelled: true },
})

export const textarea = defineDesign({
  type: 'textarea',
  defaults: {
    type: 'textarea',
    title: '多行文本',
    icon: 'icon iconfont qelu-common-icon_shiyongwendang',
    name: '',
    visible: true,
    field: '',
    textlength: 100,
    options: controlOptions.textarea,
  },
  preview: { labelled: true },
})
