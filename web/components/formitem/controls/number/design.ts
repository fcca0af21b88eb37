import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { labelClickEvent } from '@/components/designer/panel/common-rows'
import { pageInput } from '../../design/portal-input'

const defaults = {
  type: 'number',
  title: '数字框',
  icon: 'icon iconfont qelu-common-biaodanzujian-shurukuang',
  name: '',
  visible: true,
  field: '',
  options: controlOptions.number,
}

export const number = defineDesign({
  type: 'number',
  defaults,
  variants: pageInput(defaults, { ...controlOptions.number, breadonly: true }),
  preview: { labelled: true },
  events: { form: [labelClickEvent] },
})
