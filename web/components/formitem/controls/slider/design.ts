import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { labelClickEvent } from '@/components/designer/panel/common-rows'
import { pageInput } from '../../design/portal-input'

const defaults = {
  type: 'slider',
  title: '滑块',
  icon: 'icon iconfont qelu-common-xian',
  name: '',
  visible: true,
  field: '',
  options: controlOptions.slider,
}

export const slider = defineDesign({
  type: 'slider',
  defaults,
  variants: pageInput(defaults, controlOptions.slider),
  preview: { labelled: true },
  events: { form: [labelClickEvent] },
})
