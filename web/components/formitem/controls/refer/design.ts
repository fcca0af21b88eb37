import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'

export const refer = defineDesign({
  type: 'refer',
  defaults: {
    type: 'refer',
    title: '参照框',
    icon: 'icon iconfont qelu-common-icon_rukou',
    name: '',
    visible: true,
    textlength: 100,
    field: '',
    display: '',
    btnclick: '',
    options: controlOptions.refer,
  },
  preview: { labelled: true },
})
