import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { labelClickEvent } from '@/components/designer/panel/common-rows'

export const slider = defineDesign({
  type: 'slider',
  defaults: {
    type: 'slider',
    title: '滑块',
    icon: 'icon iconfont qelu-common-xian',
    name: '',
    visible: true,
    field: '',
    options: controlOptions.slider,
  },
  preview: { labelled: true },
  events: { form: [labelClickEvent] },
})
